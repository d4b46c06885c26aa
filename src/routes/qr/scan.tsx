export { ScanScreen as default } from '@/contacts/qr/ScanScreen';
