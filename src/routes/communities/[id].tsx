export { CommunityScreen as default } from '@/groups/communities/CommunityScreen';
