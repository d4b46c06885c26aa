export { ChannelsScreen as default } from '@/groups/channels/ChannelsScreen';
