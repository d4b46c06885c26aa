export { DevicesHubScreen as default } from '@/devices/DevicesHubScreen';
