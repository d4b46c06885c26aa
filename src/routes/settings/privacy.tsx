export { PrivacyScreen as default } from '@/shell/settings/privacy/PrivacyScreen';
