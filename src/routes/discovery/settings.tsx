export { DiscoverySettingsScreen as default } from '@/contacts/discovery/DiscoverySettingsScreen';
