export { QrLoginScreen as default } from '@/devices/link/QrLoginScreen';
