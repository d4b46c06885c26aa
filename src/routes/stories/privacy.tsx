export { StoryPrivacyScreen as default } from '@/stories/audience/StoryPrivacyScreen';
