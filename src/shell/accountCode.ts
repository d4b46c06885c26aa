import { untilFetched } from '@/platform/untilFetched';

/** What only runs for an account. The first screen does not wait for it. */
export const accountCode = {
  services: () => untilFetched(() => import('./accountServices')),
  spaces: () => untilFetched(() => import('@/spaces/backend/startSpaces')),
  arrivals: () => untilFetched(() => import('./notifications/Arrivals')),
  rail: () => untilFetched(() => import('./ScreenRail')),
};
