import { type AudioPlayer, createAudioPlayer, setAudioModeAsync } from 'expo-audio';
import { callHolds } from './callHold';
import { SOUND_FILES } from './soundFiles';

export type Sound = keyof typeof SOUND_FILES;

const players = new Map<Sound, AudioPlayer>();

/** From its start, also while it is still to be heard; never into a call. The volume goes from 0 to 1. */
export async function playSound(sound: Sound, volume: number): Promise<void> {
  if (callHolds('speaker')) return;
  // Music that the person is listening to goes on.
  if (players.size === 0) await setAudioModeAsync({ interruptionMode: 'mixWithOthers' });
  const player = players.get(sound) ?? createAudioPlayer(SOUND_FILES[sound]);
  players.set(sound, player);
  player.volume = volume;
  await player.seekTo(0);
  player.play();
}
