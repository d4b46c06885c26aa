import { generateUUID } from '@/core/backend';
import type { SpaceChannel, SpaceChannelType } from '../../model/channel';
import { messageOf, type SpaceMessage } from '../../model/message';
import type { AuditAction } from '../../model/moderation';
import {
  computeBasePermissions,
  computeChannelPermissions,
  type PermContext,
} from '../../model/permissionRules';
import { has, P, type PermissionBits } from '../../model/permissions';
import type { Space, SpaceMember, SpaceRole } from '../../model/space';
import type { VoiceState } from '../../model/voice';
import { SpacesError } from '../refusals';
import { type SpacesEvent, SpacesListeners } from '../spacesEvents';
import { emptyDb, type LocalSpacesDb } from './localDb';

const SAVE_DELAY_MS = 400;
/** The limit for all spaces together. */
const MAX_AUDIT_ENTRIES = 500;

export const nowIso = (): string => new Date().toISOString();

/** Copies a record for the caller, because the database changes its own records in place. */
export const copy = <Value>(value: Value): Value => structuredClone(value);

/**
 * What all operations of the local backend share: the database, its lookups and checks, and how
 * changes are saved and announced. An operation checks everything before it changes anything, and
 * never awaits.
 */
export class LocalSpaces {
  db: LocalSpacesDb = emptyDb('');
  readonly listeners = new SpacesListeners();
  readonly #save: (db: LocalSpacesDb) => void;
  #saveTimer?: ReturnType<typeof setTimeout>;

  constructor(save: (db: LocalSpacesDb) => void) {
    this.#save = save;
  }

  /** The id of the person who uses this backend. */
  get me(): string {
    return this.db.meId;
  }

  space(spaceId: string): Space {
    const space = this.db.spaces[spaceId];
    if (!space) throw new SpacesError('Space not found');
    return space;
  }

  roles(spaceId: string): SpaceRole[] {
    return this.db.roles[spaceId] ?? [];
  }

  members(spaceId: string): SpaceMember[] {
    return this.db.members[spaceId] ?? [];
  }

  channels(spaceId: string): SpaceChannel[] {
    return this.db.channels[spaceId] ?? [];
  }

  messages(channelId: string): SpaceMessage[] {
    return this.db.messages[channelId] ?? [];
  }

  memberOf(spaceId: string, userId = this.me): SpaceMember | undefined {
    return this.members(spaceId).find((member) => member.userId === userId);
  }

  voiceOf(userId = this.me): VoiceState | undefined {
    return this.db.voice.find((state) => state.userId === userId);
  }

  nameOf(userId: string): string {
    return this.db.users[userId]?.displayName ?? 'member';
  }

  findMember(spaceId: string, userId = this.me): SpaceMember {
    const member = this.memberOf(spaceId, userId);
    if (!member) throw new SpacesError('Member not found');
    return member;
  }

  findRole(spaceId: string, roleId: string): SpaceRole {
    const role = this.roles(spaceId).find(({ id }) => id === roleId);
    if (!role) throw new SpacesError('Role not found');
    return role;
  }

  /** Finds a channel. Throws if it belongs to another space or has another type than wanted. */
  findChannel(
    channelId: string,
    wanted: { spaceId?: string; types?: readonly SpaceChannelType[] } = {},
  ): SpaceChannel {
    const { spaceId, types } = wanted;
    const channels = spaceId ? this.channels(spaceId) : Object.values(this.db.channels).flat();
    const channel = channels.find(({ id }) => id === channelId);
    if (!channel || types?.includes(channel.type) === false)
      throw new SpacesError('Channel not found');
    return channel;
  }

  findMessage(channelId: string, messageId: string): SpaceMessage {
    const message = this.messages(channelId).find(({ id }) => id === messageId);
    if (!message) throw new SpacesError('Message not found');
    return message;
  }

  ctx(spaceId: string): PermContext {
    return {
      space: this.space(spaceId),
      roles: this.roles(spaceId),
      channels: this.channels(spaceId),
    };
  }

  basePerms(spaceId: string): PermissionBits {
    return computeBasePermissions(this.memberOf(spaceId), this.ctx(spaceId));
  }

  chanPerms(channel: SpaceChannel, userId = this.me): PermissionBits {
    const { spaceId } = channel;
    return computeChannelPermissions(this.memberOf(spaceId, userId), channel, this.ctx(spaceId));
  }

  may(channel: SpaceChannel, bits: PermissionBits, userId = this.me): boolean {
    return has(this.chanPerms(channel, userId), bits);
  }

  requireBase(spaceId: string, bit: PermissionBits, permission: string): void {
    if (!has(this.basePerms(spaceId), bit))
      throw new SpacesError('You need the {{permission}} permission.', { permission });
  }

  requireChan(channel: SpaceChannel, bit: PermissionBits, permission: string): void {
    if (!this.may(channel, bit)) throw this.lackOf(permission, channel);
  }

  /**
   * The error for a missing permission. It contains the channel's name only if the person may view
   * it.
   */
  lackOf(permission: string, channel: SpaceChannel): SpacesError {
    if (!this.may(channel, P.VIEW_CHANNEL))
      return new SpacesError('You do not have access to this channel.');
    return new SpacesError('You need the {{permission}} permission in #{{channel}}.', {
      permission,
      channel: channel.name,
    });
  }

  /** Creates a message by this person at the current time, unless the fields say otherwise. */
  newMessage(channel: SpaceChannel, fields: Partial<SpaceMessage>): SpaceMessage {
    return messageOf({
      id: generateUUID(),
      channelId: channel.id,
      spaceId: channel.spaceId,
      authorId: this.me,
      content: '',
      createdAt: nowIso(),
      encrypted: this.space(channel.spaceId).mode === 'private',
      ...fields,
    });
  }

  audit(
    spaceId: string,
    action: AuditAction,
    summary: string,
    targetId?: string,
    reason?: string,
  ): void {
    const entry = {
      id: generateUUID(),
      spaceId,
      actorId: this.me,
      action,
      summary,
      targetId,
      reason,
    };
    this.db.audit = [{ ...entry, createdAt: nowIso() }, ...this.db.audit].slice(
      0,
      MAX_AUDIT_ENTRIES,
    );
    this.persist();
  }

  /** Saves a change and sends its event. */
  announce(event: SpacesEvent): void {
    this.persist();
    this.listeners.emit(copy(event));
  }

  announceChannel(channel: SpaceChannel): void {
    this.announce({ type: 'channel.upsert', channel });
  }

  announceMessage(message: SpaceMessage): void {
    this.announce({ type: 'message.upsert', message });
  }

  removeVoice(isGone: (state: VoiceState) => boolean): void {
    const gone = this.db.voice.filter(isGone);
    this.db.voice = this.db.voice.filter((state) => !gone.includes(state));
    for (const { userId, channelId, joinedAt } of gone)
      this.announce({ type: 'voice.remove', userId, channelId, joinedAt });
  }

  removeMember(spaceId: string, userId: string): void {
    this.removeVoice((state) => state.spaceId === spaceId && state.userId === userId);
    this.setMembers(
      spaceId,
      this.members(spaceId).filter((member) => member.userId !== userId),
    );
  }

  setMembers(spaceId: string, members: SpaceMember[]): void {
    this.db.members[spaceId] = members;
    this.space(spaceId).memberCount = members.length;
  }

  /** Also removes the channel's messages, voice states, stage and settings. */
  removeChannel({ id, spaceId, parentId }: SpaceChannel): void {
    const { db } = this;
    this.removeVoice(({ channelId }) => channelId === id);
    db.channels[spaceId] = this.channels(spaceId).filter((channel) => channel.id !== id);
    db.stages = db.stages.filter(({ channelId }) => channelId !== id);
    db.notif = db.notif.filter(({ channelId }) => channelId !== id);
    delete db.messages[id];
    delete db.readStates[id];
    // Otherwise nobody could start another thread from the message that started this one.
    const starter = this.messages(parentId ?? '').find(({ threadId }) => threadId === id);
    if (starter) this.announceMessage(Object.assign(starter, { threadId: null }));
  }

  /** Saves after a short delay, so that quick changes are saved together. */
  persist(): void {
    clearTimeout(this.#saveTimer);
    this.#saveTimer = setTimeout(() => this.flush(), SAVE_DELAY_MS);
  }

  flush(): void {
    if (this.#saveTimer === undefined) return;
    clearTimeout(this.#saveTimer);
    this.#saveTimer = undefined;
    this.#save(this.db);
  }
}
