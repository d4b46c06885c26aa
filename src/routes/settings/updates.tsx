export { UpdatesScreen as default } from '@/shell/updates/UpdatesScreen';
