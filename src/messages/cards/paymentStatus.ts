import type { PaymentCard, PaymentState, PaymentStatus } from '@/core/storage/messageExt';

/** The person who changes a payment. The creator is the one who sent its card. */
export interface PaymentActor {
  userId: string;
  isCreator: boolean;
  at: string;
}

export const TERMINAL: readonly PaymentStatus[] = ['paid', 'declined', 'cancelled'];

/** Only the person who pays can report a failure, and only the creator can cancel. */
const MAY_SET: Record<
  PaymentCard['kind'],
  Record<'creator' | 'other', readonly PaymentStatus[]>
> = {
  request: { creator: ['paid', 'cancelled'], other: ['paid', 'failed', 'declined'] },
  pay: { creator: ['paid', 'failed', 'cancelled'], other: ['paid'] },
};

export function allowedTransitions(
  card: PaymentCard,
  state: PaymentState,
  { userId, isCreator }: Omit<PaymentActor, 'at'>,
): readonly PaymentStatus[] {
  if (TERMINAL.includes(state.status)) return [];
  if (!isCreator && card.to && card.to !== userId) return [];
  return MAY_SET[card.kind][isCreator ? 'creator' : 'other'];
}

/** Returns null when this person may not set the status, or when it is already set. */
export function applyPaymentUpdate(
  card: PaymentCard,
  state: PaymentState,
  update: Pick<PaymentState, 'status' | 'txnRef' | 'verified'>,
  actor: PaymentActor,
): PaymentState | null {
  const { status } = update;
  if (status === state.status || !allowedTransitions(card, state, actor).includes(status))
    return null;
  // On a "pay" card, the payer chooses the named person, who could be an accomplice.
  const canVerify = card.kind === 'request' && actor.isCreator;
  return {
    status,
    txnRef: update.txnRef || state.txnRef,
    verified: (status === 'paid' && canVerify && update.verified) || undefined,
    updatedBy: actor.userId,
    updatedAt: actor.at,
  };
}
