import { expect, test } from 'vitest';
import { showDialog } from './dialogs';
import { markWebDialogHost, useWebDialog } from './webDialog';

test('each dialog returns its own answer, in whatever order they are answered', async () => {
  markWebDialogHost(true);
  const [cancel, remove] = [{ label: 'Cancel' }, { label: 'Delete' }];
  const [first, second] = ['Delete the chat?', 'Delete the photo?'].map((title) =>
    showDialog({ title, buttons: [cancel, remove] }),
  );
  const { queue, settle } = useWebDialog.getState();
  const [one, two] = queue.map(({ id }) => id);
  settle(two ?? 0, remove);
  expect(await second).toBe(remove);
  expect(useWebDialog.getState().queue.map(({ title }) => title)).toEqual(['Delete the chat?']);
  settle(one ?? 0, null);
  expect(await first).toBeNull();
});
