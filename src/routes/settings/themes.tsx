export { ThemesScreen as default } from '@/shell/settings/themes/ThemesScreen';
