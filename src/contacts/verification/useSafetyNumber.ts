/*
 * Loads the safety number comparison for one person and turns it into a state, a translated
 * explanation and a function that stores or deletes the verification. A toggle doesn't compute the
 * number again: its result is kept in local state and laid over the loaded comparison.
 */
import { useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { requireSession } from '@/core/auth/session';
import { friendlyError } from '@/core/backend';
import { databaseService } from '@/core/storage/databaseService';
import { useT } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';
import { useLoaded } from '@/ui/useLoaded';
import { type Comparison, compareSafetyNumber } from './contactVerification';

export interface SafetyNumber {
  state: Comparison['state'] | 'loading' | 'unavailable';
  /** What the state means, or why there is no number. */
  explanation?: string;
  number?: string;
  toggleVerified?: () => Promise<void>;
}

/** The safety number with one person, which is computed once. */
export function useSafetyNumber(userId: string | undefined, name: string): SafetyNumber {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  const loaded = useLoaded(isDemo ? null : (userId ?? null), async (contactId) =>
    compareSafetyNumber(requireSession().userId, contactId),
  );
  const [marked, setMarked] = useState<Comparison>();

  if (isDemo && userId) return { state: 'unavailable', explanation: t('verify.demoBody') };
  if (!userId || !loaded) return { state: 'loading' };
  // An empty value has two causes: an error while computing, or a comparison of null because the
  // person has no devices.
  if (!loaded.value) {
    const explanation = loaded.error
      ? friendlyError(loaded.error, t('verify.computeFailed'))
      : t('verify.noDevices', { name });
    return { state: 'unavailable', explanation };
  }

  // The local mark counts only while its number equals the loaded one, so it can't make a
  // different number look verified.
  const { number, state } = marked?.number === loaded.value.number ? marked : loaded.value;
  const toggleVerified = async () => {
    // A "changed" number counts as not verified here, so toggling stores the new number in place
    // of the old one.
    const clears = state === 'verified';
    await databaseService.setVerifiedSafetyNumber(userId, clears ? null : number);
    setMarked({ number, state: clears ? 'unverified' : 'verified' });
    if (!clears) notify(t('verify.markedTitle'), t('verify.markedBody', { name }));
  };
  return { state, explanation: t(`verify.${state}Body`, { name }), number, toggleVerified };
}
