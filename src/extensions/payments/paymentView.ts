import type { PaymentCard, PaymentState } from '@/core/storage/messageExt';
import type { Translate } from '@/i18n/translate';
import { allowedTransitions } from '@/messages/cards/paymentStatus';
import { isUnsent } from '@/messages/format/messageFlags';
import type { PaymentMessage } from './paymentService';

/** The status text and the buttons that a person sees on a payment card. */

export type PaymentAction = 'pay' | 'qr' | 'report' | 'check' | 'received' | 'decline' | 'cancel';

/** Whether this person is the one who pays. */
export const isPayer = ({ isOwn, ext }: PaymentMessage): boolean =>
  isOwn === (ext.card.kind === 'pay');

/** Returns the actions that the person can take now, in the order of their buttons. */
export function paymentActions(message: PaymentMessage, userId: string): PaymentAction[] {
  if (isUnsent(message)) return [];
  const { card, state } = message.ext;
  const allowed = allowedTransitions(card, state, { userId, isCreator: message.isOwn });
  const pays = allowed.includes('paid') && isPayer(message);
  const isPaid = allowed.includes('paid') && !isPayer(message);
  const offers: [PaymentAction, boolean][] = [
    ['pay', pays],
    ['qr', pays && card.method === 'upi'],
    ['report', pays],
    ['check', isPaid && card.method === 'link' && message.isOwn],
    ['received', isPaid],
    ['decline', allowed.includes('declined')],
    ['cancel', allowed.includes('cancelled')],
  ];
  return offers.filter(([, isOffered]) => isOffered).map(([action]) => action);
}

export function statusText(t: Translate, card: PaymentCard, state: PaymentState): string {
  const { status, verified } = state;
  if (status === 'paid') return t(verified ? 'payments.status_verified' : 'payments.status_marked');
  if (status !== 'pending') return t(`payments.status_${status}`);
  return t(card.kind === 'request' ? 'payments.status_requested' : 'payments.status_awaiting');
}

/** Null for a card that is paid by link. */
export const payeeText = (card: PaymentCard): string | null =>
  card.method === 'upi' ? [card.payeeName, card.payeeVpa].filter(Boolean).join(' · ') : null;
