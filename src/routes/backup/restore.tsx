export { RestoreScreen as default } from '@/backup/screens/RestoreScreen';
