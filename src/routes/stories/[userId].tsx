export { StoryViewerScreen as default } from '@/stories/viewer/StoryViewerScreen';
