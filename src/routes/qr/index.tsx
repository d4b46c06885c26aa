export { MyQrScreen as default } from '@/contacts/qr/MyQrScreen';
