export { CallScreen as default } from '@/calls/screen/CallScreen';
