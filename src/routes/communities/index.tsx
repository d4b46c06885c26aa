export { CommunitiesScreen as default } from '@/groups/communities/CommunitiesScreen';
