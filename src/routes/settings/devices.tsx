export { DevicesScreen as default } from '@/devices/DevicesScreen';
