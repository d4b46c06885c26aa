export { MediaViewerScreen as default } from '@/media/viewer/MediaViewerScreen';
