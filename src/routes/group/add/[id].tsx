export { AddGroupMembersScreen as default } from '@/groups/people/AddGroupMembersScreen';
