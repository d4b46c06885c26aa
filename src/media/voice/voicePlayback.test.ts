/*
 * Runs the voice note store against a replaced sound player. Each opened file gets a fake player
 * that logs its commands, and `tell` feeds status reports back through the callback that the store
 * passed in. The store lives as long as the module, so the tests share it and reset it after each
 * run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openSound, type SoundStatus } from '@/platform/media/soundPlayer';
import { useCover } from '@/platform/system/cover';
import { useVoicePlayback } from './voicePlayback';

vi.mock('@/platform/media/soundPlayer');

const PLAYING: SoundStatus = {
  isPlaying: true,
  positionMs: 0,
  durationMs: 9000,
  hasEnded: false,
  hasFailed: false,
};

/** The calls for each file, and a function that reports its status. */
const sounds = new Map<string, { calls: string[]; tell(status: Partial<SoundStatus>): void }>();
const { play, pause, setRate, reset } = useVoicePlayback.getState();
const playback = (id: string) => useVoicePlayback.getState().playbacks[id];

beforeEach(() => {
  // Opening the same file again replaces its entry, so `calls` then holds just the commands of the
  // newest player.
  vi.mocked(openSound).mockImplementation((uri, onStatus) => {
    const calls: string[] = [];
    sounds.set(uri, { calls, tell: (status) => onStatus({ ...PLAYING, ...status }) });
    return {
      play: () => calls.push('play'),
      // Pausing is not logged. It reports back at once, so `isPlaying` changes before `pause`
      // returns.
      pause: () => onStatus({ ...PLAYING, isPlaying: false }),
      seekTo: (ms) => calls.push(`seek ${ms}`),
      setRate: (rate) => calls.push(`rate ${rate}`),
      close: () => calls.push('close'),
    };
  });
});
// Clears the playbacks and the open player, but `startRate` keeps its last value.
afterEach(reset);

test('only one note plays at a time, and the others continue where they stopped', () => {
  play('a', 'file a', 1);
  sounds.get('file a')?.tell({ positionMs: 3000 });
  play('b', 'file b', 1.5);
  expect(playback('a')).toMatchObject({ isPlaying: false, positionMs: 3000, durationMs: 9000 });
  expect(playback('b')?.isPlaying).toBe(true);

  // A late report of a closed player changes nothing.
  sounds.get('file a')?.tell({ positionMs: 4000 });
  expect(playback('a')?.positionMs).toBe(3000);
  play('a', 'file a', 1);
  // The seek comes from the stored position, as the new player knows nothing of the old one.
  expect(sounds.get('file a')?.calls).toEqual(['seek 3000', 'rate 1', 'play']);
  expect(sounds.get('file b')?.calls.at(-1)).toBe('close');
});

test('a note that has ended starts over, and a broken one is marked as failed', () => {
  play('a', 'file a', 1);
  sounds.get('file a')?.tell({ positionMs: 9000, isPlaying: false, hasEnded: true });
  // The end removes the entry, while a failure keeps it with `hasFailed` and position 0.
  expect(playback('a')).toBeUndefined();
  play('a', 'file a', 1);
  sounds.get('file a')?.tell({ positionMs: 4000, isPlaying: false, hasFailed: true });
  expect(playback('a')).toMatchObject({ isPlaying: false, hasFailed: true });
  // Starts over, because it would fail again at the same position.
  play('a', 'file a', 1);
  expect(sounds.get('file a')?.calls).toEqual(['rate 1', 'play']);
});

test('the chosen speed applies to new notes, but not to those that were already started', () => {
  play('a', 'file a', 1);
  play('b', 'file b', 1);
  setRate('b', 2);
  expect(useVoicePlayback.getState().startRate).toBe(2);
  expect(playback('a')?.rate).toBe(1);
  expect(sounds.get('file b')?.calls.at(-1)).toBe('rate 2');
  pause();
  expect(playback('b')?.isPlaying).toBe(false);
});

test('a note is paused when the app is locked', () => {
  play('a', 'file a', 1);
  useCover.setState({ cover: 'blank' });
  expect(playback('a')?.isPlaying).toBe(true);
  // The cover alone must pause the note, without a call to `pause`.
  useCover.setState({ cover: 'lock' });
  expect(playback('a')?.isPlaying).toBe(false);
  useCover.setState({ cover: null });
});

test.each(['reset', 'pause'] as const)(
  'a note that finishes loading after a %s does not play',
  async (action) => {
    // `playWhenLoaded` notes the download before it first waits, so the interruption clears that
    // note even though the promise is already resolved.
    const { playWhenLoaded, [action]: interrupt } = useVoicePlayback.getState();
    const playing = playWhenLoaded('late', Promise.resolve('file:late'), 1);
    interrupt();
    await playing;
    expect(useVoicePlayback.getState().playbacks.late).toBeUndefined();
  },
);
