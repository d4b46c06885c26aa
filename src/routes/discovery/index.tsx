export { FindFriendsScreen as default } from '@/contacts/discovery/FindFriendsScreen';
