import { type AudioPlayer, createAudioPlayer, setAudioModeAsync } from 'expo-audio';
import { callHolds } from './callHold';
import { SOUND_FILES } from './soundFiles';

export type Sound = keyof typeof SOUND_FILES;

const players = new Map<Sound, AudioPlayer>();

/**
 * Plays a sound from its start, even if it is still playing. Does nothing during a call. The volume
 * is from 0 to 1.
 */
export async function playSound(sound: Sound, volume: number): Promise<void> {
  if (callHolds('speaker')) return;
  // Music from other apps continues.
  if (players.size === 0) await setAudioModeAsync({ interruptionMode: 'mixWithOthers' });
  const player = players.get(sound) ?? createAudioPlayer(SOUND_FILES[sound]);
  players.set(sound, player);
  player.volume = volume;
  await player.seekTo(0);
  player.play();
}
