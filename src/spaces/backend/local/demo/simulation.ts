/*
 * Makes the demo's other people act: they type and reply, react, join a stage, get the person's
 * raised hand accepted, and take turns speaking. One-off actions go through a set of pending
 * timers, while a single interval drives the speaking. Because the person may leave, move or
 * change something during a delay, the delayed functions check the state again before they change
 * the database, and then announce what changed. Stopping clears the interval and the pending
 * timers.
 */
import { between, happens, randomItem } from '../../../model/chance';
import type { SpaceChannel } from '../../../model/channel';
import { type SpaceMessage, withMention, withReactionToggled } from '../../../model/message';
import { P } from '../../../model/permissions';
import { voiceStateOf } from '../../../model/voice';
import { postMessage } from '../localDb';
import { type LocalSpaces, nowIso } from '../localSpaces';
import { CANNED_REPLIES } from './demoPeople';

/**
 * Simulates the other people of the demo. Delayed actions use the database as it is when they run.
 */
export interface Simulation {
  answer(message: SpaceMessage): void;
  grantHand(channelId: string): void;
  gatherAudience(stage: SpaceChannel): void;
  /**
   * Has to be called when the simulation is no longer wanted, since the speaking interval would
   * otherwise go on by itself.
   */
  stop(): void;
}

const ASKS_FOR_ANSWER = /[?@]|hey|hi|yo/i;
const REACTIONS = ['👍', '🔥', '😂', '❤️', '💯'] as const;
const HAND_GRANTED_AFTER_MS = 3500;
const MAX_LISTENERS = 4;
const LISTENER_GAP_MS = 1200;
const SPEAKING_TICK_MS = 650;

export function startSimulation(local: LocalSpaces): Simulation {
  const timers = new Set<ReturnType<typeof setTimeout>>();
  function later(ms: number, work: () => void) {
    const timer = setTimeout(() => {
      // A timer leaves the set before its work runs, so the set holds just the timers that stop
      // still has to clear.
      timers.delete(timer);
      work();
    }, ms);
    timers.add(timer);
  }

  // Kept between ticks so that the next round can tell who started and who stopped.
  let speakers = new Set<string>();
  const speaking = setInterval(() => {
    speakers = changeSpeakers(local, speakers);
  }, SPEAKING_TICK_MS);

  return {
    answer({ channelId, content }) {
      // A message that matches always passes. Of the others, a quarter are dropped by chance, so
      // about three in four still go on to find an answer.
      if (!ASKS_FOR_ANSWER.test(content) && happens(0.25)) return;
      const channel = local.findChannel(channelId);
      // Taking the first person out separately proves that the list is not empty before a random
      // pick is made from it.
      const [first, ...more] = whoCanReply(local, channel);
      if (!first) return;
      const userId = randomItem([first, ...more]);
      // The typing notice comes after 1.6 seconds at the latest and the reply after 2.6 at the
      // earliest, so the two can't swap places.
      later(between(700, 1600), () => local.listeners.emit({ type: 'typing', channelId, userId }));
      later(between(2600, 4800), () => reply(local, channel, userId, content));
    },

    grantHand: (channelId) => later(HAND_GRANTED_AFTER_MS, () => letSpeak(local, channelId)),

    gatherAudience(stage) {
      const listeners = whoIsAround(local, stage).filter((userId) => !local.voiceOf(userId));
      listeners.slice(0, MAX_LISTENERS).forEach((userId, index) => {
        // Listeners arrive after 1.2, 2.4, 3.6 and 4.8 seconds, if there are that many. The second
        // one, at index 1, raises a hand.
        later((index + 1) * LISTENER_GAP_MS, () => listen(local, stage, userId, index === 1));
      });
    },

    stop() {
      clearInterval(speaking);
      for (const timer of timers) clearTimeout(timer);
    },
  };
}

const whoIsAround = (local: LocalSpaces, { spaceId }: SpaceChannel): string[] =>
  local
    .members(spaceId)
    .map(({ userId }) => userId)
    .filter((userId) => userId !== local.me && local.db.users[userId]?.status !== 'offline');

const whoCanReply = (local: LocalSpaces, channel: SpaceChannel): string[] =>
  whoIsAround(local, channel).filter(
    (userId) =>
      !local.db.users[userId]?.isBot &&
      [P.SEND_MESSAGES, P.SEND_MESSAGES_IN_THREADS].some((bit) => local.may(channel, bit, userId)),
  );

/**
 * The channel is compared by identity, so one that was deleted or replaced by another object
 * counts as gone. The author's permission is checked again, because roles may have changed since
 * the reply was planned.
 */
function reply(local: LocalSpaces, channel: SpaceChannel, authorId: string, to: string): void {
  const { db, me } = local;
  const isThere =
    local.channels(channel.spaceId).includes(channel) && local.memberOf(channel.spaceId);
  if (!isThere || !whoCanReply(local, channel).includes(authorId)) return;

  const mentionsMe = to.includes('?') && happens(0.5);
  const message = local.newMessage(channel, {
    authorId,
    content: `${mentionsMe ? `<@${me}> ` : ''}${randomItem(CANNED_REPLIES)}`,
    mentions: mentionsMe ? [me] : [],
  });
  postMessage(db, channel, message);
  if (mentionsMe) db.readStates[channel.id] = withMention(channel.id, db.readStates[channel.id]);
  local.announceMessage(message);
  local.announceChannel(channel);
  if (happens(0.6)) react(local, channel, authorId);
}

function react(local: LocalSpaces, channel: SpaceChannel, userId: string): void {
  const mine = local.messages(channel.id).findLast(({ authorId }) => authorId === local.me);
  const emoji = randomItem(REACTIONS);
  // Toggling would take away a reaction this person already gave, so an existing one with the same
  // emoji ends the call here.
  if (
    !mine ||
    mine.reactions.find((reaction) => reaction.emoji === emoji)?.userIds.includes(userId)
  )
    return;
  mine.reactions = withReactionToggled(mine.reactions, emoji, userId);
  local.announceMessage(mine);
}

function letSpeak(local: LocalSpaces, channelId: string): void {
  const state = local.voiceOf();
  // Does nothing if the person has left, moved to another channel or lowered the hand while the
  // timer ran.
  if (state?.channelId !== channelId || !state.requestToSpeakAt) return;
  Object.assign(state, { suppress: false, requestToSpeakAt: null });
  local.announce({ type: 'voice.upsert', state });
}

function listen(
  local: LocalSpaces,
  { id, spaceId }: SpaceChannel,
  userId: string,
  raisesHand: boolean,
): void {
  // The stage may have ended, or this person may have left the space or joined a voice channel,
  // since the audience was planned.
  const isRunning = local.db.stages.some(({ channelId }) => channelId === id);
  if (!isRunning || !local.memberOf(spaceId, userId) || local.voiceOf(userId)) return;
  const joinedAt = nowIso();
  const state = voiceStateOf({
    userId,
    spaceId,
    channelId: id,
    selfMute: true,
    suppress: true,
    joinedAt,
    requestToSpeakAt: raisesHand ? joinedAt : null,
  });
  local.db.voice.push(state);
  local.announce({ type: 'voice.upsert', state });
}

/**
 * Lets other people speak, mostly those in the person's own channel. Returns who is speaking now.
 */
function changeSpeakers(local: LocalSpaces, before: Set<string>): Set<string> {
  // Per tick, a person in the same channel speaks with a chance of 0.35, and one elsewhere with
  // 0.3 × 0.35, about one in ten. If the person is in no voice channel, everybody gets the higher
  // chance.
  const mine = local.voiceOf();
  const now = new Set(
    local.db.voice
      .filter((state) => state !== mine && !state.selfMute && !state.serverMute && !state.suppress)
      .filter(({ channelId }) => !mine || channelId === mine.channelId || happens(0.3))
      .filter(() => happens(0.35))
      .map(({ userId }) => userId),
  );
  // Emits changes only. Somebody in both sets appears twice but matches, so no event is sent;
  // somebody who left voice is missing from the new set and is reported as silent.
  for (const userId of [...before, ...now])
    if (before.has(userId) !== now.has(userId))
      local.listeners.emit({ type: 'voice.speaking', userId, speaking: now.has(userId) });
  return now;
}
