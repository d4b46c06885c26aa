/*
 * Drives the recorder through its public actions with a fake microphone, while recordings pass
 * through the file functions. The microphone writes a file to the scratch folder, the recorder
 * moves it to the chat's kept folder, and `onRecorded` deletes it as if it had been sent. Tests
 * set the duration, send loudness through `hear`, and then compare the state, the sent recordings
 * and the files that remain. The lists, the microphone and the signed-in user are set anew before
 * each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/core/auth/authStore';
import { clearAccountData } from '@/core/auth/signOutSteps';
import { useCallHold } from '@/platform/media/callHold';
import { askForMicrophone, recordSound } from '@/platform/media/soundRecorder';
import { cacheFolder, fileAt } from '@/platform/storage/files';
import { useCover } from '@/platform/system/cover';
import { expectWarnings } from '../../../test/warnings';
import { cleanUpAccountFiles } from '../accountFiles';
import { keptRecordings, type VoiceRecording } from './keptRecordings';
import { createVoiceRecorder, LIVE_BARS } from './voiceRecorder';

vi.mock('@/platform/media/soundRecorder');

const scratch = cacheFolder.folder('Audio');

/** A microphone that records as soon as it is started, and whose duration the test sets. */
const microphone = {
  durationMs: 0,
  // The text has 10 characters, which gives the size of 10 bytes expected below.
  async stop() {
    const file = scratch.file('note');
    await file.write('some words');
    return { uri: file.uri, mimeType: 'audio/webm' };
  },
};
/**
 * Set when the recorder opens the microphone, so a test must wait for `start` before it calls
 * this.
 */
let hear: (decibels: number) => void;
const recordings: VoiceRecording[] = [];
const errors: string[] = [];

beforeEach(() => {
  // Emptied in place, because the callbacks of the recorders push to these same arrays.
  for (const list of [recordings, errors]) list.length = 0;
  isSignedInAs('asha');
  microphone.durationMs = 0;
  vi.mocked(askForMicrophone).mockResolvedValue('allowed');
  vi.mocked(recordSound).mockImplementation(async (onLevel) => {
    hear = onLevel;
    return microphone;
  });
});

const isSignedInAs = (id: string) =>
  useAuthStore.setState({ user: { id, email: '' }, deviceId: 'phone' });

/**
 * Looks in both places, since a recording is in the scratch folder before it is kept and in the
 * chat's folder afterwards.
 */
const isLeft = () => scratch.list().files.length > 0 || keptRecordings('chat').length > 0;

/**
 * Stands for a restart: the new recorder has nothing in memory and finds what the folder holds.
 * `recover` is synchronous, so the state can be read right after it.
 */
function recorderAfterStart() {
  const voice = recorder();
  voice.getState().recover();
  return voice.getState();
}

/** A recorder whose recordings are sent at once. */
function recorder() {
  const voice = createVoiceRecorder('chat');
  voice.setState({
    async onRecorded(recording) {
      recordings.push(recording);
      // Without this, `recover` at the end of `finish` would find the file again and the status
      // would be "kept" instead of "idle".
      await fileAt(recording.uri).delete();
    },
    onError: (text) => errors.push(text),
  });
  return voice;
}

test('silence is a flat line, a clap is one full bar, and the recording has its true media type', async () => {
  const voice = recorder();
  await voice.getState().start();
  // The clap is level 10 of 64. The live bars show the last 36, levels 28 to 63, so it has already
  // moved out of view.
  for (let i = 0; i < 64; i++) hear(i === 10 ? -6 : -90);
  expect(voice.getState().levels).toEqual(Array(LIVE_BARS).fill(0));
  hear(-30);
  expect(voice.getState().levels.slice(-2)).toEqual([0, 0.5]);

  microphone.durationMs = 5200.4;
  await voice.getState().finish();
  const { waveform = [], ...recording } = recordings[0] ?? {};
  expect(recording).toMatchObject({ mimeType: 'audio/webm', durationMs: 5200, size: 10 });
  expect(waveform.indexOf(100)).toBe(10);
  // The last bar is left out because the sound of -30 falls there. Of the others, the clap alone
  // is not zero.
  expect(waveform.slice(0, -1).filter(Boolean)).toHaveLength(1);
  expect(voice.getState()).toMatchObject({ status: 'idle', levels: Array(LIVE_BARS).fill(0) });
});

// The minimum of 700 ms is inclusive. Cancelling discards a recording of any length.
test.each([
  ['finish', 699, false],
  ['finish', 700, true],
  ['cancel', 5000, false],
] as const)(
  '%s after %i ms: the recording is sent: %s, and no file is left',
  async (action, ms, isKept) => {
    const voice = recorder();
    await voice.getState().start();
    microphone.durationMs = ms;
    await voice.getState()[action]();
    expect(recordings).toHaveLength(isKept ? 1 : 0);
    expect(isLeft()).toBe(false);
  },
);

test('a recording ends by itself after 15 minutes', async () => {
  const voice = recorder();
  await voice.getState().start();
  voice.getState().lock();
  microphone.durationMs = 899_999;
  // The limit is checked when a level arrives, so setting the duration alone would not end the
  // recording.
  hear(-20);
  expect(voice.getState().status).toBe('locked');
  microphone.durationMs = 900_000;
  hear(-20);
  // The recorder calls `finish` by itself here, so there is no promise to wait for.
  await expect.poll(() => recordings).toHaveLength(1);
});

test('a button released before the recorder starts locks it after a tap, and otherwise discards', async () => {
  const voice = recorder();
  const tapped = voice.getState().start();
  // `start` has set "starting" but still waits for the permission, so this is stored as a wish and
  // applied once the microphone runs.
  voice.getState().lock();
  await tapped;
  expect(voice.getState().status).toBe('locked');
  await voice.getState().cancel();

  const held = voice.getState().start();
  microphone.durationMs = 5000;
  // Returns without a recording, as none runs yet. It leaves the wish to discard, and `start`
  // carries that out before `held` resolves. At 5000 ms, the length is not the reason.
  await voice.getState().finish();
  await held;
  expect(voice.getState().status).toBe('idle');
  expect(recordings).toEqual([]);
});

test.each([
  ['a call that rings', () => useCallHold.setState({ speaker: true })],
  ['the lock', () => useCover.setState({ cover: 'lock' })],
])('%s ends a recording, which the person can still send or discard', async (_, interrupt) => {
  const voice = recorder();
  for (const [action, sent] of [['finish', 1] as const, ['cancel', 0] as const]) {
    recordings.length = 0;
    await voice.getState().start();
    microphone.durationMs = 5000;
    interrupt();
    // The person releases the button, or the chat is covered.
    void voice.getState().finish();
    // The `finish` above comes while the recording is stopping, so it gets nothing to send and
    // leaves the result to the interruption.
    await expect.poll(() => voice.getState()).toMatchObject({ status: 'kept' });
    // Keeping again changes nothing, because the recording that is already held is used.
    await voice.getState().keep();
    expect([recordings, isLeft()]).toEqual([[], true]);

    await voice.getState()[action]();
    expect(voice.getState()).toMatchObject({ status: 'idle', durationMs: 0 });
    expect([recordings.length, isLeft()]).toEqual([sent, false]);
    // While the speaker is held, `start` refuses, so the second round needs it free.
    useCallHold.setState({ speaker: false });
    useCover.setState({ cover: null });
  }
});

test('an unsent recording waits in its chat, even after a restart, until its speaker signs out', async () => {
  cleanUpAccountFiles();
  const voice = recorder();
  // Keeps `finish` waiting inside `onRecorded` until the test resolves it.
  const upload = Promise.withResolvers<void>();
  voice.setState({ onRecorded: () => upload.promise });
  await voice.getState().start();
  for (let i = 0; i < 64; i++) hear(i < 32 ? -90 : 0);
  microphone.durationMs = 5200;
  const finished = voice.getState().finish();
  await expect.poll(() => keptRecordings('chat')).toHaveLength(1);
  // The chat is opened again during the upload.
  voice.getState().recover();
  // The file is in the folder, but its address is marked as leaving, so it is not offered a second
  // time during the upload.
  expect(voice.getState().status).toBe('idle');

  // Resolves without deleting the file, which is how an unsent recording looks. `finish` then
  // recovers it.
  upload.resolve();
  await finished;
  // The second state comes from a new recorder, which reads the duration and the bars from the
  // file name.
  for (const { status, durationMs, levels } of [voice.getState(), recorderAfterStart()])
    expect([status, durationMs, levels[0], levels.at(-1)]).toEqual(['kept', 5200, 0, 1]);
  // Folders belong to an account, so another user finds nothing, and the first one would still
  // have the file on return.
  isSignedInAs('bela');
  expect(recorderAfterStart().status).toBe('idle');
  isSignedInAs('asha');
  await clearAccountData();
  expect(recorderAfterStart().status).toBe('idle');
});

test('without permission or microphone nothing is recorded, and the person is told why', async () => {
  expectWarnings(/start failed: Error: in use/);
  const voice = recorder();
  // Answers the first two attempts. The third gets "allowed" from the setup and fails at the
  // microphone instead.
  vi.mocked(askForMicrophone).mockResolvedValueOnce('justAllowed').mockResolvedValueOnce('refused');
  expect(await voice.getState().start()).toBe(false);
  // Access that was just granted is no error, but the person has to press again.
  expect(errors).toEqual([]);
  expect(await voice.getState().start()).toBe(false);
  vi.mocked(recordSound).mockRejectedValueOnce(new Error('in use'));
  expect(await voice.getState().start()).toBe(false);
  expect(errors).toEqual([
    'Allow microphone access in Settings to record voice messages.',
    'Could not start recording.',
  ]);
  // Each failed attempt returns to "idle". Otherwise the next `start` would have been refused
  // before asking for the microphone.
  expect(voice.getState().status).toBe('idle');
});
