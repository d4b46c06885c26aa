export { PaymentsScreen as default } from '@/extensions/payments/PaymentsScreen';
