export { SendTransferScreen as default } from '@/devices/transfer/SendTransferScreen';
