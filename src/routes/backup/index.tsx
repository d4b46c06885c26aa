export { BackupScreen as default } from '@/backup/screens/BackupScreen';
