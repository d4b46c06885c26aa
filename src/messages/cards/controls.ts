import type { MessageExt } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { applyRsvp } from './event';
import type { ControlPayload, PaymentStatusPayload } from './extensionPayload';
import { applyPaymentUpdate } from './paymentStatus';
import { applyPollVote } from './poll';

/** A control with its chat, sender and time from the server. It can arrive before its message. */
export interface ControlUpdate {
  control: ControlPayload;
  conversationId: string;
  actorId: string;
  at: string;
}

type Target = Pick<MessageRecord, 'conversationId' | 'senderUserId' | 'ext'>;

/** Returns the changed card, or null when the update does not count. */
export function applyControl(target: Target, update: ControlUpdate): MessageExt | null {
  const { control, actorId, at } = update;
  const { ext } = target;
  if (!ext || target.conversationId !== update.conversationId) return null;
  if (control.t !== 'payment_status') return applyAttachmentUpdate(ext, control, actorId, at);
  if (ext.t !== 'payment') return null;
  const actor = { userId: actorId, isCreator: actorId === target.senderUserId, at };
  const state = applyPaymentUpdate(ext.card, ext.state, control, actor);
  return state && { ...ext, state };
}

/** The card after several updates, which must be in the order in which they happened. */
export const applyControls = (
  target: Target & { ext: MessageExt },
  updates: ControlUpdate[],
): MessageExt =>
  updates.reduce(
    (ext, update) => applyControl({ ...target, ext }, update) ?? ext,
    withoutUpdates(target.ext, updates),
  );

export function applyAttachmentUpdate(
  ext: MessageExt,
  control: Exclude<ControlPayload, PaymentStatusPayload>,
  actorId: string,
  at: string,
): MessageExt | null {
  if (control.t === 'poll_vote' && ext.t === 'poll') {
    const votes = applyPollVote(ext.poll, ext.votes, control.opts, actorId, at);
    return votes && { ...ext, votes };
  }
  if (control.t === 'event_rsvp' && ext.t === 'event') {
    const rsvps = applyRsvp(ext.rsvps, control.r, actorId, at);
    return rsvps && { ...ext, rsvps };
  }
  return null;
}

/**
 * A payment's state depends on the order of its updates, so it starts again as "pending". A state
 * that came from none of these updates was restored from a backup, and is kept.
 */
function withoutUpdates(ext: MessageExt, updates: ControlUpdate[]): MessageExt {
  const isAmongThem = ext.t === 'payment' && updates.some(({ at }) => at === ext.state.updatedAt);
  return isAmongThem ? { ...ext, state: { status: 'pending' } } : ext;
}
