export { NewChannelScreen as default } from '@/groups/channels/NewChannelScreen';
