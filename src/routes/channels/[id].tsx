export { ChannelScreen as default } from '@/groups/channels/ChannelScreen';
