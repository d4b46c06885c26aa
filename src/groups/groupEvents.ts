import type { MessageRecord } from '@/core/storage/messageRecord';
import { t } from '@/i18n/translate';
import { GROUP_EVENT } from '@/messages/format/messageFlags';
import { type Fields, isObject, isOneOf } from '@/messages/format/untrusted';
import type { MemberNames } from '@/messages/receiving/storeRows';

const EVENT_TYPES = [
  'created',
  'added',
  'joined',
  'left',
  'removed',
  'promoted',
  'demoted',
  'owner_changed',
  'renamed',
  'description_changed',
  'avatar_changed',
  'settings_changed',
] as const;
export type GroupEventType = (typeof EVENT_TYPES)[number];

/** An event in a group, such as a new member or a new name. */
export interface GroupEvent {
  id: string;
  conversationId: string;
  eventType: GroupEventType;
  /** The person who did it. Null if the account was deleted. */
  actorId: string | null;
  /** The person to whom it was done, such as the new member. */
  targetId: string | null;
  actorName: string | null;
  targetName: string | null;
  details: Fields;
  createdAt: string;
}

/** Returns null for invalid rows, and for event types that only a newer app knows. */
export function parseGroupEvent(row: unknown): GroupEvent | null {
  if (!isObject(row)) return null;
  const { id, conversation_id: conversationId, event_type: eventType, created_at: createdAt } = row;
  if (typeof id !== 'string' || typeof conversationId !== 'string') return null;
  if (typeof createdAt !== 'string' || !isOneOf(eventType, EVENT_TYPES)) return null;
  return {
    id,
    conversationId,
    eventType,
    actorId: textOrNull(row.actor_id),
    targetId: textOrNull(row.target_id),
    actorName: isObject(row.actor) ? textOrNull(row.actor.display_name) : null,
    targetName: isObject(row.target) ? textOrNull(row.target.display_name) : null,
    details: isObject(row.details) ? row.details : {},
    createdAt,
  };
}

/** Returns the notice that shows the event between the chat's messages. */
export function groupEventToMessage(
  event: GroupEvent,
  names: MemberNames,
  userId: string | null,
): MessageRecord {
  const { id, conversationId, actorId, actorName, createdAt } = event;
  return {
    id,
    conversationId,
    senderDeviceId: GROUP_EVENT,
    senderUserId: actorId ?? 'system',
    senderName: (actorId && (names.get(actorId) ?? actorName)) || undefined,
    content: describeGroupEvent(event, names, userId),
    messageType: 'system',
    replyToMessageId: null,
    replyPreview: null,
    reactions: [],
    status: 'read',
    // Marked as the person's own, so that the notice doesn't count as an unread or new message.
    isOwn: true,
    createdAt,
    expiresAt: null,
    deletedAt: null,
    editedAt: null,
    revokedAt: null,
  };
}

/** @param userId The person who reads the text. */
export function describeGroupEvent(
  { eventType, actorId, targetId, actorName, targetName, details }: GroupEvent,
  names: MemberNames,
  userId: string | null,
): string {
  const someone = t('common.someone');
  const isActor = actorId !== null && actorId === userId;
  const isTarget = targetId !== null && targetId === userId;
  const actor = (actorId && names.get(actorId)) || actorName || someone;
  const target = (targetId && names.get(targetId)) || targetName || someone.toLowerCase();

  const did = (deed: Deed) =>
    t(`groups.event.${deed}.${isActor ? 'you' : 'other'}`, {
      actor,
      name: textOrNull(details.name),
    });
  const didTo = (deed: DeedToSomebody) =>
    t(`groups.event.${deed}.${isActor ? 'you' : isTarget ? 'toYou' : 'other'}`, { actor, target });
  const became = (change: Change) =>
    t(`groups.event.${change}.${isTarget ? 'you' : 'other'}`, {
      target: target.charAt(0).toUpperCase() + target.slice(1),
    });

  switch (eventType) {
    case 'created':
      return did('created');
    case 'added':
      if (details.via === 'request') return didTo('approved');
      return details.via === 'community' ? became('cameByCommunity') : didTo('added');
    case 'joined':
      if (details.via === 'invite') return became('cameByLink');
      return became(details.via === 'community' ? 'cameByCommunity' : 'joined');
    case 'left':
      return became('left');
    case 'removed':
      return didTo('removed');
    case 'promoted':
      return didTo('promoted');
    case 'demoted':
      return actorId && actorId === targetId ? became('resigned') : didTo('dismissed');
    case 'owner_changed':
      return became('owner');
    case 'renamed':
      return did(textOrNull(details.name) ? 'renamedTo' : 'renamed');
    case 'description_changed':
      return did('described');
    case 'avatar_changed':
      return did(details.removed === true ? 'photoRemoved' : 'photoChanged');
    case 'settings_changed':
      return did(changedSetting(details));
  }
}

/**
 * Texts of `Deed` name only the actor, those of `DeedToSomebody` the actor and the target, and
 * those of `Change` only the target.
 */
type Deed =
  | 'created'
  | 'renamedTo'
  | 'renamed'
  | 'described'
  | 'photoChanged'
  | 'photoRemoved'
  | 'deleted'
  | 'settings'
  | 'onlyAdmins'
  | 'allMembers';
type DeedToSomebody = 'added' | 'approved' | 'removed' | 'promoted' | 'dismissed';
type Change = 'cameByCommunity' | 'cameByLink' | 'joined' | 'left' | 'resigned' | 'owner';

function changedSetting({ deleted, only_admins_send: onlyAdmins }: Fields): Deed {
  if (deleted === true) return 'deleted';
  if (typeof onlyAdmins !== 'boolean') return 'settings';
  return onlyAdmins ? 'onlyAdmins' : 'allMembers';
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
