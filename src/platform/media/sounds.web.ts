import receive from '../../../assets/sfx/receive.wav';
import send from '../../../assets/sfx/send.wav';
import type * as phone from './sounds';

const FILES = { send, receive };

const players = new Map<phone.Sound, HTMLAudioElement>();

export const playSound: typeof phone.playSound = async (sound, volume) => {
  const player = players.get(sound) ?? new Audio(String(FILES[sound]));
  players.set(sound, player);
  player.volume = volume;
  player.currentTime = 0;
  await player.play();
};
