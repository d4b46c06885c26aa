export { StarredScreen as default } from '@/chat/list/StarredScreen';
