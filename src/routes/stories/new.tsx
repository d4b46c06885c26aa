export { NewStoryScreen as default } from '@/stories/composer/NewStoryScreen';
