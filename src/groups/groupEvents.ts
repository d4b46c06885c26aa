import type { MessageRecord } from '@/core/storage/messageRecord';
import { GROUP_EVENT } from '@/messages/messageState';
import type { MemberNames } from '@/messages/receivedRows';
import { type Fields, isObject, isOneOf } from '@/messages/untrusted';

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

/** Something that has happened in a group. */
export interface GroupEvent {
  id: string;
  conversationId: string;
  eventType: GroupEventType;
  /** Who did it; null when the account is gone. */
  actorId: string | null;
  /** Whom it was done to. */
  targetId: string | null;
  actorName: string | null;
  targetName: string | null;
  details: Fields;
  createdAt: string;
}

/** Null for kinds that only a newer app knows. */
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

/** How it stands between the messages of the chat. */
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
    // Nobody has to read it: it counts neither as unread nor as news.
    isOwn: true,
    createdAt,
    expiresAt: null,
    deletedAt: null,
    editedAt: null,
    revokedAt: null,
  };
}

/** @param userId of the person who reads it */
export function describeGroupEvent(
  { eventType, actorId, targetId, actorName, targetName, details }: GroupEvent,
  names: MemberNames,
  userId: string | null,
): string {
  const nameOf = (id: string | null, known: string | null) => (id && names.get(id)) || known;
  const isActor = actorId !== null && actorId === userId;
  const isTarget = targetId !== null && targetId === userId;
  const actor = isActor ? 'You' : nameOf(actorId, actorName) || 'Someone';
  const target = isTarget ? 'you' : nameOf(targetId, targetName) || 'someone';
  const Target = target.charAt(0).toUpperCase() + target.slice(1);

  switch (eventType) {
    case 'created':
      return `${actor} created the group`;
    case 'added':
      if (details.via === 'request')
        return `${actor} approved ${isTarget ? 'your' : `${target}'s`} request to join`;
      if (details.via === 'community') return `${Target} joined from the community`;
      return `${actor} added ${target}`;
    case 'joined':
      if (details.via === 'invite') return `${Target} joined using an invite link`;
      if (details.via === 'community') return `${Target} joined from the community`;
      return `${Target} joined`;
    case 'left':
      return `${Target} left`;
    case 'removed':
      return `${actor} removed ${target}`;
    case 'promoted':
      return `${actor} made ${target} an admin`;
    case 'demoted':
      if (actorId && actorId === targetId)
        return `${actor} ${isActor ? 'are' : 'is'} no longer an admin`;
      return `${actor} dismissed ${target} as admin`;
    case 'owner_changed':
      return `${Target} ${isTarget ? 'are' : 'is'} now the group owner`;
    case 'renamed':
      return typeof details.name === 'string' && details.name
        ? `${actor} renamed the group to "${details.name}"`
        : `${actor} renamed the group`;
    case 'description_changed':
      return `${actor} changed the group description`;
    case 'avatar_changed':
      return `${actor} ${details.removed === true ? 'removed' : 'changed'} the group photo`;
    case 'settings_changed':
      return describeSettings(actor, details);
  }
}

function describeSettings(
  actor: string,
  { deleted, only_admins_send: onlyAdmins }: Fields,
): string {
  if (deleted === true) return `${actor} deleted the group`;
  if (typeof onlyAdmins !== 'boolean') return `${actor} changed group settings`;
  const senders = onlyAdmins ? 'only admins' : 'all members';
  return `${actor} changed group settings: ${senders} can send messages`;
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
