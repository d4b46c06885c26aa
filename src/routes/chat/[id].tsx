export { ChatScreen as default } from '@/chat/openChat/ChatScreen';
