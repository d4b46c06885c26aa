export { ArchivedScreen as default } from '@/chat/list/ArchivedScreen';
