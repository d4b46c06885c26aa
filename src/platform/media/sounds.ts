import { type AudioPlayer, createAudioPlayer, setAudioModeAsync } from 'expo-audio';
import receive from '../../../assets/sfx/receive.wav';
import send from '../../../assets/sfx/send.wav';

const FILES = { send, receive };

export type Sound = keyof typeof FILES;

const players = new Map<Sound, AudioPlayer>();

/** From its start, also while it is still to be heard. The volume goes from 0 to 1. */
export async function playSound(sound: Sound, volume: number): Promise<void> {
  // Music that the person is listening to goes on.
  if (players.size === 0) await setAudioModeAsync({ interruptionMode: 'mixWithOthers' });
  const player = players.get(sound) ?? createAudioPlayer(FILES[sound]);
  players.set(sound, player);
  player.volume = volume;
  await player.seekTo(0);
  player.play();
}
