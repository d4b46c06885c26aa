/*
 * Plays sound effects in the browser, with one audio element per sound that is created at its
 * first use and then kept.
 */
import { callHolds } from './callHold';
import { SOUND_FILES } from './soundFiles';
import type * as phone from './sounds';

const players = new Map<phone.Sound, HTMLAudioElement>();

export const playSound: typeof phone.playSound = async (sound, volume) => {
  if (callHolds('speaker')) return;
  const player = players.get(sound) ?? new Audio(String(SOUND_FILES[sound]));
  players.set(sound, player);
  player.volume = volume;
  player.currentTime = 0;
  await player.play();
};
