export { ChatScreen as default } from '@/chat/conversation/ChatScreen';
