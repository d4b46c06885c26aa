import { usePathname } from 'expo-router';
import { useLayout } from '@/ui/useLayout';
import { AppRail } from './Rail';
import { railSectionFor } from './tabs';

/** In a wide window, shows the rail beside screens that belong to a tab. */
export function ScreenRail() {
  const { isWide } = useLayout();
  const section = railSectionFor(usePathname());
  return isWide && section ? <AppRail active={section} /> : null;
}
