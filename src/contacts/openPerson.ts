/*
 * Opens the profile or the safety number of a person, given their id.
 */
import { router } from 'expo-router';

export const openProfile = (id: string): void =>
  router.navigate({ pathname: '/profile/[id]', params: { id } });

export const openSafetyNumber = (userId: string): void =>
  router.navigate({ pathname: '/verify-safety-number', params: { userId } });
