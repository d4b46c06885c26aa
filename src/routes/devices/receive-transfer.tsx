export { ReceiveTransferScreen as default } from '@/devices/transfer/ReceiveTransferScreen';
