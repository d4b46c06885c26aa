import { router } from 'expo-router';

/** Leads to the people, ready for a name to be typed. */
export const beginNewChat = () =>
  router.navigate({ pathname: '/(tabs)/contacts', params: { to: 'search' } });
