/*
 * Passes each backend event through the reducer and then does what a pure state change cannot:
 * play sounds, reload data, end typing notices, and update or close the voice engine. It compares
 * the state before and after the event, because many of these steps depend on what the event
 * changed.
 */
import { tx } from '@/i18n/phrases';
import type { SpacesEvent } from '../backend/spacesEvents';
import { dropEngine, syncEngine } from './engineLink';
import { forgetOpenedFiles } from './files/attachmentFiles';
import { playSfx, type SfxName } from './playSfx';
import { isNew, mentionsMe, reduce, TYPING_MS, withoutTypist } from './reduce';
import { getPrefs } from './spacesPrefs';
import { myVoiceState, type SpacesState } from './spacesState';
import type { Store } from './storeShape';
import { forgetArrived } from './unsentStore';

/** Timers may fire a little early. */
const TYPING_CHECK_MS = TYPING_MS + 100;

/** Applies an event to the state, and starts what follows from it, such as sounds and reloads. */
export function apply(store: Store, event: SpacesEvent): void {
  const before = store.getState();
  // Choose the sound from the state before the event. Afterwards, a person who just joined would
  // already be in the voice channel.
  const sound = soundFor(before, event);
  if (sound) playSfx(sound);
  const { suppressEveryone } = getPrefs();
  store.setState(reduce(before, event, { now: Date.now(), suppressEveryone }));

  const after = store.getState();
  const myId = after.me?.id;
  switch (event.type) {
    case 'message.upsert':
      forgetArrived([event.message]);
      break;
    case 'space.upsert':
      if (!after.data[event.space.id]?.loaded) void after.refreshSpace(event.space.id);
      break;
    case 'refresh':
      void after.refreshSpace(event.spaceId);
      break;
    case 'reload':
      void after.reload();
      break;
    case 'messages.reload':
      void after.reloadMessages(event.channelId);
      break;
    case 'typing':
      // Each typing event starts its own timer, and endTyping decides whether the notice is really
      // over.
      setTimeout(() => endTyping(store, event.channelId, event.userId), TYPING_CHECK_MS);
      break;
    case 'voice.upsert':
      if (event.state.userId === myId) syncEngine(store, event.state);
      break;
    case 'member.remove':
      if (event.userId === myId && before.spaces[event.spaceId])
        after.toast(tx('You were removed from this Space.'), 'info');
      break;
  }
  // A space's files are recognized by its id between two slashes in the URL.
  if ('spaceId' in event && before.spaces[event.spaceId] && !after.spaces[event.spaceId])
    forgetOpenedFiles((url) => url.includes(`/${event.spaceId}/`));
  // Also close the microphone when the person's voice channel or its space was removed.
  const mayEndVoice = event.type === 'snapshot' || event.type.endsWith('.remove');
  if (mayEndVoice && myVoiceState(before) && !myVoiceState(after)) dropEngine(store);
}

/**
 * Mentions sound only for new messages. Voice sounds are only for other people in the person's own
 * channel. An upsert for someone who was already there, for example after muting, is silent.
 */
function soundFor(state: SpacesState, event: SpacesEvent): SfxName | null {
  if (event.type === 'message.upsert') {
    const { message } = event;
    return isNew(state, message) && mentionsMe(state, message) ? 'mention' : null;
  }
  if (event.type !== 'voice.upsert' && event.type !== 'voice.remove') return null;

  const { userId, channelId } = event.type === 'voice.upsert' ? event.state : event;
  const mine = myVoiceState(state);
  if (mine?.channelId !== channelId || userId === mine.userId) return null;
  if (event.type === 'voice.remove') return 'userLeave';
  const wasHere = state.data[mine.spaceId]?.voiceStates.some(
    (voice) => voice.userId === userId && voice.channelId === channelId,
  );
  return wasHere ? null : 'userJoin';
}

/**
 * If the person typed again, the end time has moved, so the earlier timer changes nothing and the
 * later one removes the notice.
 */
function endTyping(store: Store, channelId: string, userId: string): void {
  const state = store.getState();
  const until = state.typing[channelId]?.[userId];
  if (until && until <= Date.now()) store.setState(withoutTypist(state, channelId, userId));
}
