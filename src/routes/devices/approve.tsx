export { ApproveLinkScreen as default } from '@/devices/link/ApproveLinkScreen';
