import { AppearanceSection } from './AppearanceSection';
import { AppsSection } from './AppsSection';
import { ExtrasSection } from './ExtrasSection';
import { PrivacySection } from './PrivacySection';
import { SecuritySection } from './SecuritySection';
import { SpacesSection } from './SpacesSection';
import { StorageSection } from './StorageSection';

export type SettingsSection = (typeof SECTIONS)[number];

/**
 * The sections in the order in which they are shown. Each key is also used in the keys of the
 * section's texts.
 */
export const SECTIONS = [
  { key: 'appearance', icon: 'moon', Cards: AppearanceSection },
  { key: 'privacy', icon: 'lock', Cards: PrivacySection },
  { key: 'security', icon: 'shieldCheck', Cards: SecuritySection },
  { key: 'spaces', icon: 'spaces', Cards: SpacesSection },
  { key: 'extras', icon: 'wallet', Cards: ExtrasSection },
  { key: 'storage', icon: 'database', Cards: StorageSection },
  { key: 'apps', icon: 'download', Cards: AppsSection },
] as const;
