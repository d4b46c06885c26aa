import { router } from 'expo-router';
import type { UserSummary } from '@/core/storage/conversationRecord';

export const openProfile = (id: string): void =>
  router.navigate({ pathname: '/profile/[id]', params: { id } });

export const openSafetyNumber = ({
  id,
  displayName,
}: Pick<UserSummary, 'id' | 'displayName'>): void =>
  router.navigate({ pathname: '/verify-safety-number', params: { userId: id, displayName } });
