import { router } from 'expo-router';

/** Opens the contacts, with the focus in the search field. */
export const beginNewChat = () =>
  router.navigate({ pathname: '/(tabs)/contacts', params: { to: 'search' } });
