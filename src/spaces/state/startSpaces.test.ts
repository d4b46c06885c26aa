/*
 * Runs one scenario for a stored account and for the demo: sign in, start spaces, rename the
 * person, reload. The name is read both from `me` and from the `users` entry, because screens can
 * show either copy.
 */
import { expect, test } from 'vitest';
import { Device } from '../../../test/device';
import { person } from '../../../test/person';

test.for([
  ['an account', async () => (await person('asha')).phone],
  ['the demo', async () => new Device()],
] as const)(
  'a new display name of %s shows in its spaces at once, and after a reload',
  async ([, start]) => {
    const { useAuthStore, useSpacesStore, startSpaces } = (await start()).app;
    if (!useAuthStore.getState().user) useAuthStore.getState().loginAsDemo();
    const { user, updateProfile } = useAuthStore.getState();
    if (!user) throw new Error('Nobody is signed in.');
    const end = startSpaces(user);
    // `startSpaces` doesn't hand out the promise of `init`, so readiness has to be polled.
    await expect.poll(() => useSpacesStore.getState().ready).toBe(true);
    await useSpacesStore.getState().backend?.createSpace({
      name: 'Hills',
      templateId: 'blank',
      mode: 'community',
    });

    await updateProfile({ displayName: 'Asha Rao' });
    const names = () => {
      const { me, users } = useSpacesStore.getState();
      return [me?.displayName, users[user.id]?.displayName];
    };
    // Checked without polling, so the new name must be there as soon as `updateProfile` resolves.
    expect(names()).toEqual(['Asha Rao', 'Asha Rao']);
    await useSpacesStore.getState().reload();
    expect(names()).toEqual(['Asha Rao', 'Asha Rao']);
    end();
  },
);
