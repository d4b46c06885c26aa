/*
 * Runs the demo's file tree through the app's own store and file functions, on a new device with a
 * demo login. It builds a nested tree, tries names and moves that must be refused, and then checks
 * what a deletion leaves behind.
 */
import { expect, test } from 'vitest';
import { Device } from '../../../../test/device.ts';

test('the demo keeps the files of each space apart, and deletes a folder with everything inside', async () => {
  const { useAuthStore, useSpacesStore, spaceFiles } = new Device().app;
  useAuthStore.getState().loginAsDemo();
  const id = useAuthStore.getState().user?.id ?? '';
  await useSpacesStore
    .getState()
    .init({ id, username: 'you', displayName: 'You', status: 'online' });
  const [spaceId = '', otherId = ''] = useSpacesStore.getState().spaceOrder;

  // One space and 250 letters go in, and 200 characters are expected back, which covers both
  // trimming and the length limit.
  const top = await spaceFiles.createFolder(spaceId, null, ` ${'a'.repeat(250)}`);
  const inner = await spaceFiles.createFolder(spaceId, top.id, 'Inner');
  const picked = { uri: 'file:///cat.png', name: 'cat.png', mime: 'image/png' };
  await spaceFiles.upload(spaceId, inner.id, picked);
  const kept = await spaceFiles.upload(spaceId, inner.id, picked);
  expect(top.name).toHaveLength(200);
  expect((await spaceFiles.list(otherId)).entries).toEqual([]);
  await expect(spaceFiles.createFolder(spaceId, null, ' ')).rejects.toThrow(
    'Give the folder a name.',
  );
  await expect(spaceFiles.rename(kept, ' ')).rejects.toThrow('Name can’t be empty.');
  await expect(spaceFiles.move(top, inner.id)).rejects.toThrow('can’t be moved into itself');

  await spaceFiles.rename(kept, 'dog.png');
  // Moving this file to the top level first is what lets it outlive the folder; the other upload
  // stays inside and has to vanish.
  await spaceFiles.move(kept, null);
  await spaceFiles.remove(top);
  expect((await spaceFiles.list(spaceId)).entries).toMatchObject([
    { name: 'dog.png', parentId: null },
  ]);
});
