export { NewGroupScreen as default } from '@/groups/people/NewGroupScreen';
