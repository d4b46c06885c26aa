export { ProfileScreen as default } from '@/contacts/profile/ProfileScreen';
