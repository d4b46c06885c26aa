import { playSound, type Sound } from '@/platform/media/sounds';
import { getPrefs } from './spacesPrefs';

export type SfxName = Extract<
  Sound,
  | 'join'
  | 'leave'
  | 'mute'
  | 'unmute'
  | 'deafen'
  | 'undeafen'
  | 'streamStart'
  | 'streamStop'
  | 'message'
  | 'mention'
  | 'userJoin'
  | 'userLeave'
>;

const VOLUME = 0.55;

export function playSfx(name: SfxName): void {
  // Browsers refuse to play sounds before the first click on the page.
  if (getPrefs().soundEffects) playSound(name, VOLUME).catch(() => {});
}
