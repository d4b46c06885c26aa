import { useFocusEffect } from 'expo-router';
import { useCallback, useState } from 'react';
import { currentSession } from '@/core/auth/session';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { findPerson } from '../findPerson';
import { isVerified } from '../verification/contactVerification';

interface Profile {
  id: string;
  person?: UserSummary | null;
  /** Null if the safety numbers could not be compared, for example while offline. */
  verified: boolean | null;
  blocked: boolean;
}

/**
 * Loads the profile whenever the screen gets the focus, for example after comparing the safety
 * number. Null until it is loaded.
 */
export function useProfile(id: string) {
  const [profile, setProfile] = useState<Profile | null>(null);

  useFocusEffect(
    useCallback(() => {
      let isWanted = true;
      void load(id).then((loaded) => isWanted && setProfile(loaded));
      return () => {
        isWanted = false;
      };
    }, [id]),
  );

  return {
    profile: profile?.id === id ? profile : null,
    setBlocked: (blocked: boolean) =>
      setProfile((shown) => (shown?.id === id ? { ...shown, blocked } : shown)),
  };
}

/**
 * Never throws. Requests that fail leave their part of the profile empty, because the buttons need
 * only the id.
 */
async function load(id: string): Promise<Profile> {
  const session = currentSession();
  if (!session || session.isDemo)
    return { id, person: await findPerson(id), verified: false, blocked: false };
  const [person, verified, blocked] = await Promise.all([
    findPerson(id).catch(() => null),
    isVerified(session.userId, id).catch(() => null),
    conversationRepository.isBlocked(id).catch(() => false),
  ]);
  return { id, person, verified, blocked };
}
