export { UserLinkScreen as default } from '@/contacts/qr/UserLinkScreen';
