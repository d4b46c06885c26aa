// @vitest-environment jsdom

import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { useAuthStore } from '@/core/auth/authStore';
import { cacheFolder, documentFolder } from '@/platform/storage/files';
import { showDialog } from '@/platform/system/dialogs';
import { SignedOutError } from './accountFiles';
import { mediaRepository, type PickedMedia } from './mediaRepository';
import { sendMediaMessage } from './mediaSender';
import { MediaTooLargeError } from './uploadLimit';
import { useMediaSender } from './useMediaSender';

// Sending and dialogs are automocked, so each test decides how an upload ends and which button is
// pressed.
vi.mock('./mediaSender');
vi.mock('@/platform/system/dialogs');

const photo = { kind: 'image', uri: 'photo' } as PickedMedia;
const onMessage = vi.fn();
const titles = () => vi.mocked(showDialog).mock.calls.map(([{ title }]) => title);

// Also removes recorded calls, so `titles()` lists only the dialogs of the current test.
beforeEach(() => void vi.resetAllMocks());

test('only one attachment is sent at a time, and its progress is shown', async () => {
  const { promise, resolve } = Promise.withResolvers<never>();
  vi.mocked(sendMediaMessage).mockReturnValueOnce(promise);
  const { result } = renderHook(() => useMediaSender('chat', onMessage));
  let first = Promise.resolve(false);
  // The send is started but not awaited, because it ends only when the test resolves the promise.
  act(() => {
    first = result.current.send(photo);
  });
  // The first send set its flag before its first `await`, so this one is refused with a dialog and
  // uploads nothing.
  expect(await result.current.send(photo)).toBe(false);
  expect(titles()).toEqual(['Please wait']);

  // This is the callback that the hook passed on, so the test can report progress itself.
  const onProgress = vi.mocked(sendMediaMessage).mock.calls[0]?.[2]?.onProgress;
  act(() => onProgress?.('uploading', 0.424));
  expect(result.current.status).toBe('Uploading… 42%');
  // A message with the status "failed" still counts as a message: `send` returns true. Only a
  // thrown error leads to the question whether to retry.
  await act(async () => resolve({ status: 'failed' } as never));
  expect(await first).toBe(true);
  expect(onMessage).toHaveBeenCalledOnce();
  expect(result.current.status).toBeNull();
});

test('a failed upload can be retried, but not if the file is too large or the person has signed out', async () => {
  const copy = cacheFolder.folder('ImagePicker').file('waves.mp4');
  await copy.write('gigabytes');
  const video = { kind: 'video', uri: copy.uri } as PickedMedia;
  // The first send uses two of these outcomes, the error and the success of its retry. The other
  // two sends use one each.
  vi.mocked(sendMediaMessage)
    .mockRejectedValueOnce(new Error('Upload failed'))
    .mockResolvedValueOnce({ status: 'sent' } as never)
    .mockRejectedValueOnce(new MediaTooLargeError(60_000_000))
    .mockRejectedValueOnce(new SignedOutError());
  // Presses the last button, which is the one that retries after a failed upload.
  vi.mocked(showDialog).mockImplementation(async ({ buttons }) => buttons.at(-1) ?? null);
  const { result } = renderHook(() => useMediaSender('chat', onMessage));
  await act(async () => expect(await result.current.send(video)).toBe(true));
  expect(sendMediaMessage).toHaveBeenCalledTimes(2);
  // The hook drops the picked copy only when a send ends with false.
  expect(copy.exists).toBe(true);
  await act(async () => expect(await result.current.send(video)).toBe(false));
  expect(copy.exists).toBe(false);
  await act(async () => expect(await result.current.send(video)).toBe(false));
  // Signing out adds no title, because that send ends without a dialog.
  expect(titles()).toEqual(['Upload failed', 'File too large']);
});

test('a photo from the camera is kept until it is sent or discarded, or its chat is deleted', async () => {
  useAuthStore.getState().loginAsDemo();
  // Counts the files in the camera folder of the chat, below the first account folder. Without an
  // account folder it is 0.
  const kept = () => {
    const [account] = documentFolder.folder('halu-recordings').list().folders;
    return account?.folder('chat').folder('camera').list().files.length ?? 0;
  };
  // Mounting the hook offers the files that were left earlier, so each call acts as a new visit to
  // the chat.
  const opensChat = () => renderHook(() => useMediaSender('chat', onMessage)).result.current;
  const takesPhoto = async () => {
    const file = cacheFolder.folder('ImagePicker').file('beach.jpg');
    await file.write('the only copy');
    const { send } = opensChat();
    const { uri } = file;
    await act(() => send({ ...photo, mimeType: 'image/jpeg', isFromCamera: true, uri }));
  };
  // Presses the button with this label in one dialog. A label that isn't there gives null, as if
  // nothing was chosen.
  const answers = (label: string | null) =>
    vi
      .mocked(showDialog)
      .mockImplementationOnce(
        async ({ buttons }) => buttons.find((button) => button.label === label) ?? null,
      );
  // Stays in force for each later call without its own outcome, so a retry fails as well.
  vi.mocked(sendMediaMessage).mockRejectedValue(new Error('Upload failed'));

  // A browser focuses the first button, so a person who is typing can press it by accident.
  vi.mocked(showDialog).mockImplementationOnce(async ({ buttons }) => buttons[0] ?? null);
  await takesPhoto();
  expect(sendMediaMessage).toHaveBeenCalledOnce();
  expect(kept()).toBe(1);
  // The last button retries, as for all other files.
  vi.mocked(showDialog).mockImplementationOnce(async ({ buttons }) => buttons.at(-1) ?? null);
  // The answers are used in order: opening the chat offers the file, "Retry" sends it and fails,
  // and "Discard" then deletes it.
  answers('Discard');
  opensChat();
  // The hook offers the files in an effect that nobody awaits, so the test waits for the folder to
  // become empty.
  await act(() => vi.waitFor(() => expect(kept()).toBe(0)));
  expect(sendMediaMessage).toHaveBeenCalledTimes(2);
  // The retry on the next visit must use the message id of the first try.
  expect(vi.mocked(sendMediaMessage).mock.lastCall?.[1]).toMatchObject({
    kind: 'image',
    mimeType: 'image/jpeg',
    messageId: vi.mocked(sendMediaMessage).mock.calls[0]?.[1].messageId,
  });

  // A long video is often too large. The person can save it with another app.
  vi.mocked(sendMediaMessage).mockRejectedValueOnce(new MediaTooLargeError(60_000_000));
  // For a file that is too large, "Share" takes the place of "Retry".
  answers('Share');
  await takesPhoto();
  expect(thisDevice.values.get('shared file')).toContain('Halu.jpg');
  // Sharing doesn't discard the file. It stays until the recordings of the chat are forgotten.
  expect(kept()).toBe(1);
  await mediaRepository.forgetRecordings('chat');
  expect(kept()).toBe(0);
});
