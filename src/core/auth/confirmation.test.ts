import { expect, test, vi } from 'vitest';
import { runJob } from '../../../supabase/tests/sender.fixture';
import { ownBackend } from '../../../test/backend';
import { Device } from '../../../test/device';
import { openMailedLink } from '../../../test/mailedLink';

const backend = await ownBackend({ confirmsEmail: true });
vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', backend.address);

test('a lost email can be sent again, and a wrong address frees the name after a day', async () => {
  const { signUp } = new Device().app.useAuthStore.getState();
  const details = { password: 'correct horse', username: 'asha', displayName: 'Asha' };
  const signUpAs = (email: string) => signUp({ ...details, email });
  const mailed = { success: true, needsEmailConfirmation: true, isOlderAccount: false };
  const hoursPass = async (hours: number) => {
    await backend.database.asOwner((query) =>
      query('update auth.users set confirmation_sent_at = confirmation_sent_at - $1::interval', [
        `${hours} hours`,
      ]),
    );
    await runJob(backend, 'unconfirmed accounts');
  };
  expect(await signUpAs('ahsa@test.invalid')).toEqual(mailed);
  expect((await signUpAs('ahsa@test.invalid')).error).toBe(
    'You are doing that too fast. Wait a moment and try again.',
  );
  await hoursPass(1 / 60);
  expect(await signUpAs('ahsa@test.invalid')).toEqual(mailed);
  expect(backend.mailbox.messages).toHaveLength(2);

  await hoursPass(23);
  expect((await signUpAs('asha@test.invalid')).error).toBe('That username is already taken.');
  await hoursPass(1);
  expect(await signUpAs('asha@test.invalid')).toEqual(mailed);

  await openMailedLink(backend.mailbox.messages.findLast(({ to }) => to.startsWith('asha'))?.link);
  await hoursPass(48);
  expect((await backend.signedOut.rpc('username_available', { p_username: 'asha' })).data).toBe(
    false,
  );
});

test('a person can take over an account that a stranger created with their address', async () => {
  const [asha, stranger] = [new Device(), new Device()].map(({ app }) => app);
  const accountOf = (app = asha) => app?.useAuthStore.getState();
  const email = 'taken@test.invalid';
  const signUpAs = (app: typeof asha, username: string) =>
    accountOf(app)?.signUp({ email, password: `of ${username}`, username, displayName: username });
  await signUpAs(stranger, 'mallory');
  await backend.database.asOwner((query) =>
    query(`update auth.users set confirmation_sent_at = now() - interval '1 minute'`),
  );
  expect(await signUpAs(asha, 'asha_2')).toMatchObject({ success: true, isOlderAccount: true });

  await asha?.authRepository.sendPasswordReset(email);
  await accountOf()?.completeOAuth(await openMailedLink(backend.mailbox.messages[0]?.link));
  expect(await accountOf()?.setNewPassword('of asha_2')).toMatchObject({ success: true });
  expect(await accountOf(stranger)?.login(email, 'of mallory')).toMatchObject({ success: false });
});
