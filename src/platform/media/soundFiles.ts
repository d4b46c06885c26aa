/*
 * Collects the sound effects of the app under one key each, so that the players for phones and for
 * browsers look up the same recordings.
 */
import deafen from '../../../assets/sfx/deafen.wav';
import join from '../../../assets/sfx/join.wav';
import leave from '../../../assets/sfx/leave.wav';
import mention from '../../../assets/sfx/mention.wav';
import message from '../../../assets/sfx/message.wav';
import mute from '../../../assets/sfx/mute.wav';
import receive from '../../../assets/sfx/receive.wav';
import send from '../../../assets/sfx/send.wav';
import streamStart from '../../../assets/sfx/stream-start.wav';
import streamStop from '../../../assets/sfx/stream-stop.wav';
import undeafen from '../../../assets/sfx/undeafen.wav';
import unmute from '../../../assets/sfx/unmute.wav';
import userJoin from '../../../assets/sfx/user-join.wav';
import userLeave from '../../../assets/sfx/user-leave.wav';

/**
 * The keys make up the `Sound` type, so renaming one changes what callers may pass to `playSound`.
 */
export const SOUND_FILES = {
  deafen,
  join,
  leave,
  mention,
  message,
  mute,
  receive,
  send,
  streamStart,
  streamStop,
  undeafen,
  unmute,
  userJoin,
  userLeave,
};
