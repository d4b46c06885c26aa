export { CallsScreen as default } from '@/calls/history/CallsScreen';
