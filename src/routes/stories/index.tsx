export { StoriesScreen as default } from '@/stories/tray/StoriesScreen';
