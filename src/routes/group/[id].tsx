export { GroupInfoScreen as default } from '@/groups/info/GroupInfoScreen';
