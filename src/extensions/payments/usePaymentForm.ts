import { useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { onSignedOut } from '@/core/auth/signOutSteps';
import { friendlyError } from '@/core/backend';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { t } from '@/i18n/translate';
import { notify } from '@/ui/dialogs';
import { useAction } from '@/ui/useAction';
import { isPaymentMessage, paymentService, type UpiProfile } from './paymentService';
import { normalizeVpa, parseAmount } from './upi';

interface Entries {
  mode: 'request' | 'pay';
  amount: string;
  note: string;
  /** Null until the field is edited. Until then, it shows the known address. */
  payeeVpa: string | null;
  wantsLink: boolean;
}

const EMPTY: Entries = { mode: 'request', amount: '', note: '', payeeVpa: null, wantsLink: false };

/**
 * Unsent entries by conversation id, in memory only. They are kept because the person may have to
 * leave the chat to add their own UPI address.
 */
const unfinished = new Map<string, Entries>();
onSignedOut(() => unfinished.clear());

/** The pay tab's form: the typed entries, the values known beforehand, and the button's action. */
export function usePaymentForm(
  conversationId: string,
  other: UserSummary | undefined,
  onDone: () => void,
) {
  const isDemo = useAuthStore((state) => state.isDemo);
  const [entries, setEntries] = useState(() => unfinished.get(conversationId) ?? EMPTY);
  /** Undefined while loading, null if there is none. */
  const [profile, setProfile] = useState<UpiProfile | null>();
  const [mayUseLink, setMayUseLink] = useState(false);
  const [known, setKnown] = useState<{ vpa: string; name?: string } | null>(null);
  const [error, setError] = useState<string | null>(null);
  const { isBusy, runAlone } = useAction();
  const to = other?.id;
  const payeeVpa = entries.payeeVpa ?? known?.vpa ?? '';

  useEffect(() => {
    paymentService.getMyUpi().then(setProfile, () => setProfile(null));
    if (!isDemo) void paymentService.linkStatus().then(({ allowed }) => setMayUseLink(allowed));
    if (to) void paymentService.knownPayee(conversationId, to).then(setKnown);
  }, [conversationId, to, isDemo]);

  async function send() {
    setError(null);
    const { mode, note, wantsLink } = entries;
    const amount = parseAmount(entries.amount);
    if (!amount.ok) throw new Error(amount.error);
    if (mode === 'pay') return pay(amount.paise);
    if (wantsLink) await paymentService.requestViaLink(conversationId, amount.paise, note, to);
    else await paymentService.requestMoney(conversationId, amount.paise, note, to);
    finish();
  }

  function finish() {
    unfinished.delete(conversationId);
    onDone();
  }

  async function pay(amountPaise: number) {
    if (!normalizeVpa(payeeVpa)) return setError(t('payments.enterVpa'));
    // Use the known name only with the known address, because it would make another one look safe.
    const payeeName = (payeeVpa === known?.vpa && known.name) || other?.displayName;
    const payment = { amountPaise, note: entries.note, payeeVpa, payeeName, to };
    const message = await paymentService.pay(conversationId, payment);
    finish();
    if (!isPaymentMessage(message)) return;
    // The form is closed now, so show the error in a dialog.
    await paymentService
      .openUpiApp(message.ext.card)
      .catch((failure) => notify(t('payments.title'), friendlyError(failure)));
  }

  return {
    ...entries,
    payeeVpa,
    profile,
    mayUseLink,
    error,
    isBusy,
    change(changes: Partial<Entries>) {
      const changed = { ...(unfinished.get(conversationId) ?? entries), ...changes };
      unfinished.set(conversationId, changed);
      setEntries(changed);
    },
    submit: () => runAlone(setError, send),
  };
}
