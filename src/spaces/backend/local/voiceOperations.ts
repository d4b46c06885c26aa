/*
 * Tracks who is in voice and which stages are running, in the lists `db.voice` and `db.stages`.
 * Joining replaces the person's earlier state, so they are in one channel at a time. `updateVoice`
 * changes their own flags, and `moderateVoice` changes anybody's after `requireModerating` has
 * approved the whole action. Stages are stored separately from the people in them, so starting or
 * ending one has to adjust both lists.
 */
import { type SpaceChannel, VOICE_LIKE } from '../../model/channel';
import { highestPosition } from '../../model/permissionRules';
import { ALL, P, type PermissionBits } from '../../model/permissions';
import { type VoiceState, voiceStateOf } from '../../model/voice';
import { SpacesError } from '../refusals';
import { onlyKeys, type VoiceModeration, type VoiceOperations } from '../spacesBackend';
import { copy, type LocalSpaces, nowIso } from './localSpaces';

const STAGE_MODERATOR = P.MUTE_MEMBERS | P.MOVE_MEMBERS;

/**
 * Both are called last, when the change is already stored and announced, so a hook finds the new
 * state.
 */
interface StageHooks {
  onHandRaised(channelId: string): void;
  onStageStarted(channel: SpaceChannel): void;
}

export const voiceOperations = (local: LocalSpaces, hooks: StageHooks): VoiceOperations => ({
  async joinVoice(channelId) {
    const channel = local.findChannel(channelId, { types: VOICE_LIKE });
    if (!local.may(channel, P.CONNECT))
      throw new SpacesError('You don’t have permission to connect to this channel.');
    // People who can move members may enter a full channel.
    if (isFull(local, channel) && !local.may(channel, P.MOVE_MEMBERS))
      throw new SpacesError('This channel is full ({{limit}}/{{limit}}).', {
        limit: channel.userLimit,
      });

    // Comes after the checks, so that a refused person stays in their former channel, and before
    // the push, so that they never have two states.
    local.removeVoice(({ userId }) => userId === local.me);
    const isStage = channel.type === 'stage';
    // On a stage everybody starts muted: a host with `suppress` off, a listener with it on. In a
    // voice channel `suppress` is off, and only people without SPEAK start muted.
    const state = voiceStateOf({
      userId: local.me,
      spaceId: channel.spaceId,
      channelId,
      selfMute: isStage || !local.may(channel, P.SPEAK),
      suppress: isStage && !isHost(local, channel),
      joinedAt: nowIso(),
    });
    local.db.voice.push(state);
    local.announce({ type: 'voice.upsert', state });
    return { state: copy(state), livekit: null };
  },

  leaveVoice: async () => local.removeVoice(({ userId }) => userId === local.me),
  // Nothing to do, because nobody else sees this voice state, and `init` removes it.
  leaveVoiceWithPage() {},

  async updateVoice(patch) {
    const state = local.voiceOf();
    // Outside voice there is nothing to update, which is not an error.
    if (!state) return;
    const channel = local.findChannel(state.channelId);
    const { selfMute, selfDeaf, selfVideo, selfStream, requestToSpeak } = patch;
    // Compares with false, because an absent `selfMute` is no attempt to unmute. SPEAK is only
    // asked for in voice channels.
    if (selfMute === false && state.serverMute)
      throw new SpacesError('You were muted by a moderator.');
    if (selfMute === false && channel.type === 'voice' && !local.may(channel, P.SPEAK))
      throw new SpacesError('You don’t have permission to speak here.');
    if ((selfVideo || selfStream) && !local.may(channel, P.STREAM))
      throw new SpacesError('You don’t have the Video permission here.');
    if (requestToSpeak && !local.may(channel, P.REQUEST_TO_SPEAK))
      throw new SpacesError('You can’t request to speak here.');

    Object.assign(state, onlyKeys(patch, ['selfMute', 'selfDeaf', 'selfVideo', 'selfStream']));
    // Comes after the assignment, so that deafening wins over a `selfMute` of false in the same
    // patch. Undeafening doesn't unmute.
    if (selfDeaf) state.selfMute = true;
    // The state keeps the time of the request rather than a flag. Null lowers the hand, and an
    // absent value leaves it as it is.
    if (requestToSpeak !== undefined) state.requestToSpeakAt = requestToSpeak ? nowIso() : null;
    local.announce({ type: 'voice.upsert', state });
    if (requestToSpeak) hooks.onHandRaised(channel.id);
  },

  async moderateVoice(spaceId, userId, action) {
    const state = local.voiceOf(userId);
    // Also refuses somebody without any voice state, whose `spaceId` is undefined here.
    if (state?.spaceId !== spaceId) throw new SpacesError('That member is not in voice.');
    requireModerating(local, state, action);

    const { serverMute, suppress, moveTo } = action;
    const name = local.nameOf(userId);
    // Unmute a listener who raised their hand. Nobody may open the microphone of anybody else.
    if (suppress === false && state.suppress && userId !== local.me)
      state.selfMute = !state.requestToSpeakAt;
    // Has to follow the test above, which needs the old `suppress`. A listener with a raised hand
    // now has an open microphone, and one who is brought up without asking is muted.
    Object.assign(state, onlyKeys(action, ['serverMute', 'serverDeaf', 'suppress']));
    if (serverMute !== undefined)
      local.audit(
        spaceId,
        'MEMBER_VOICE_MUTE',
        `${serverMute ? 'server muted' : 'unmuted'} ${name}`,
        userId,
      );
    // Either decision settles the request. Clearing it earlier would make every listener look as
    // if they had not raised their hand.
    if (suppress !== undefined) state.requestToSpeakAt = null;
    // Null disconnects, a channel id moves, and an absent value does neither. The return prevents
    // an announcement of a state that has just been removed.
    if (moveTo === null) {
      local.audit(spaceId, 'MEMBER_DISCONNECT', `disconnected ${name} from voice`, userId);
      return local.removeVoice((other) => other === state);
    }
    // Remembers the old channel before a move overwrites it, because the removal announced at the
    // end has to name it.
    const { channelId, joinedAt } = state;
    if (moveTo) {
      local.audit(
        spaceId,
        'MEMBER_MOVE',
        `moved ${name} to ${local.findChannel(moveTo).name}`,
        userId,
      );
      state.channelId = moveTo;
      // A voice channel has no audience, and nobody there could allow a listener to speak.
      if (local.findChannel(moveTo).type === 'voice')
        Object.assign(state, { suppress: false, requestToSpeakAt: null });
    }
    local.announce({ type: 'voice.upsert', state });
    if (channelId !== state.channelId)
      local.announce({ type: 'voice.remove', userId, channelId, joinedAt });
  },

  async startStage(channelId, typed) {
    const channel = local.findChannel(channelId, { types: ['stage'] });
    if (!local.may(channel, STAGE_MODERATOR))
      throw new SpacesError('Only stage moderators can start a stage.');
    const topic = typed.trim();
    if (!topic) throw new SpacesError('Add a topic for your stage.');

    const stage = { channelId, topic, startedBy: local.me, startedAt: nowIso() };
    // Replaces a stage already running in this channel, so there is at most one for each.
    local.db.stages = [...otherStages(local, channelId), stage];
    // The starter may have joined as a listener on somebody else's stage, and becomes a speaker
    // now. Their microphone stays as it is.
    const state = local.voiceOf();
    if (state?.channelId === channelId)
      local.announce({ type: 'voice.upsert', state: Object.assign(state, { suppress: false }) });
    local.audit(channel.spaceId, 'STAGE_START', `started stage “${topic}”`, channelId);
    local.announce({ type: 'stage.upsert', stage });
    hooks.onStageStarted(channel);
  },

  async endStage(channelId) {
    const channel = local.findChannel(channelId, { types: ['stage'] });
    if (!local.may(channel, P.MUTE_MEMBERS))
      throw new SpacesError('Only stage moderators can end a stage.');
    local.db.stages = otherStages(local, channelId);
    // Everybody except the person who ends the stage is taken out of the channel.
    local.removeVoice((state) => state.channelId === channelId && state.userId !== local.me);
    local.audit(channel.spaceId, 'STAGE_END', 'ended the stage', channelId);
    local.announce({ type: 'stage.remove', channelId });
  },
});

/**
 * Only voice channels have a limit, and 0 means none. The person's own state doesn't count, so
 * with a limit of 5 and four others they can join again, but with five others they can't.
 */
function isFull(local: LocalSpaces, { id, type, userLimit }: SpaceChannel): boolean {
  if (type !== 'voice' || !userLimit) return false;
  const others = local.db.voice.filter(
    ({ channelId, userId }) => channelId === id && userId !== local.me,
  );
  return others.length >= userLimit;
}

/**
 * Moderators are hosts, except on a running stage of somebody else, where they join as listeners.
 */
function isHost(local: LocalSpaces, channel: SpaceChannel): boolean {
  const running = local.db.stages.find(({ channelId }) => channelId === channel.id);
  return local.may(channel, STAGE_MODERATOR) && (!running || running.startedBy === local.me);
}

/**
 * Checks every part of the action before `moderateVoice` changes anything. Parts that are
 * undefined need no permission.
 */
function requireModerating(
  local: LocalSpaces,
  { spaceId, channelId, userId }: VoiceState,
  { serverMute, serverDeaf, suppress, moveTo }: VoiceModeration,
): void {
  const channel = local.findChannel(channelId);
  const isMe = userId === local.me;
  const rankOf = (id: string) => highestPosition(local.memberOf(spaceId, id), local.ctx(spaceId));
  const need = (bit: PermissionBits, permission: string) => {
    if (!local.may(channel, bit)) throw new SpacesError('You need {{permission}}.', { permission });
  };

  // Equal ranks refuse as well: 3 can't act on 3, but 4 can. Acting on oneself and holding all
  // permissions both skip the comparison.
  if (!isMe && rankOf(userId) >= rankOf(local.me) && !local.may(channel, ALL))
    throw new SpacesError('They have an equal or higher role.');
  if (serverMute !== undefined) need(P.MUTE_MEMBERS, 'Mute Members');
  if (serverDeaf !== undefined) need(P.DEAFEN_MEMBERS, 'Deafen Members');
  // Without MUTE_MEMBERS people can still step down to the audience themselves, but not make
  // themselves speakers.
  if (suppress !== undefined && !local.may(channel, P.MUTE_MEMBERS)) {
    if (!isMe) throw new SpacesError('Only stage moderators can do that.');
    if (!suppress) throw new SpacesError('Raise your hand to ask to speak.');
  }
  if (moveTo !== undefined) need(P.MOVE_MEMBERS, 'Move Members');
  // The target has to be a voice-like channel of the same space, and CONNECT is checked for the
  // person who moves, not for the one being moved. Disconnecting with null has no target to check.
  if (moveTo && !local.may(local.findChannel(moveTo, { spaceId, types: VOICE_LIKE }), P.CONNECT))
    throw new SpacesError('You can’t move people to a channel you can’t join.');
}

const otherStages = (local: LocalSpaces, channelId: string) =>
  local.db.stages.filter((stage) => stage.channelId !== channelId);
