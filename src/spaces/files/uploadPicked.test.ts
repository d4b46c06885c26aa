/*
 * Runs `uploadPicked` with a mocked upload and compares the progress texts, the number of uploads
 * and the kinds of toasts shown.
 */
import { expect, test, vi } from 'vitest';
import { MAX_FILE_BYTES } from '../backend/fileTree';
import { spaceFiles } from '../state/files/spaceFiles';
import { useSpacesStore } from '../state/spacesStore';
import { uploadPicked } from './uploadPicked';

vi.mock('../state/files/spaceFiles');

// A file of exactly the limit and one of unknown size both pass. The skipped file still counts in
// the progress, which therefore starts at 2/3.
test.each([
  [
    [MAX_FILE_BYTES + 1, MAX_FILE_BYTES, undefined],
    ['2/3 · 1', '3/3 · 2'],
    ['error', 'success'],
  ],
  [[MAX_FILE_BYTES + 1], [], ['error']],
])(
  'of files with sizes %j, only those below the limit are uploaded, and success is shown if one was',
  async (sizes, steps, told) => {
    useSpacesStore.setState({ toasts: [] });
    // Calls from the previous case would otherwise be counted again.
    const upload = vi.mocked(spaceFiles.upload).mockClear();
    const picked = sizes.map((size, index) => ({
      uri: 'https://halu.test/',
      isVideo: false,
      size,
      fileName: `${index}`,
    }));
    const shown: string[] = [];
    await uploadPicked('space', null, picked, (step) => shown.push(step));
    expect(shown).toEqual(steps);
    expect(upload).toHaveBeenCalledTimes(steps.length);
    expect(useSpacesStore.getState().toasts.map(({ kind }) => kind)).toEqual(told);
  },
);
