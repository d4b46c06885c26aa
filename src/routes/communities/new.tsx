export { NewCommunityScreen as default } from '@/groups/communities/NewCommunityScreen';
