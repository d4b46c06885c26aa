/*
 * Plays a sound in the browser through an audio element that stays private to the returned
 * controls. One function reads the element's state, and both its events and a timer call it, so
 * each report is a full status rather than a change.
 */
import type * as phone from './soundPlayer';

const REPORT_EVERY_MS = 100;

export const openSound: typeof phone.openSound = (uri, onStatus) => {
  const player = new Audio(uri);
  const report = () =>
    onStatus({
      isPlaying: !player.paused && !player.ended,
      positionMs: player.currentTime * 1000,
      // Recordings from other browsers may lack their duration.
      durationMs: Number.isFinite(player.duration) ? player.duration * 1000 : 0,
      hasEnded: player.ended,
      hasFailed: player.error !== null,
    });
  for (const event of ['loadedmetadata', 'play', 'pause', 'seeked', 'ended', 'error'])
    player.addEventListener(event, report);
  // No event in the list above fires as the position advances, so the timer reports it, and skips
  // the reports while paused.
  const timer = setInterval(() => player.paused || report(), REPORT_EVERY_MS);
  return {
    // Errors are also reported as an event.
    play: () => void player.play().catch(() => {}),
    pause: () => player.pause(),
    seekTo(positionMs) {
      player.currentTime = positionMs / 1000;
    },
    setRate(rate) {
      player.playbackRate = rate;
    },
    close() {
      clearInterval(timer);
      player.pause();
      player.removeAttribute('src');
    },
  };
};
