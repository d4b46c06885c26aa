/*
 * Uses the official Supabase client against a local backend to check accounts, sessions, mailed
 * links, phone codes and Google sign-ins. Each call of app() acts as a separate device, and
 * person() signs a new account up on one. Tests pass answers to ok() when they must succeed and to
 * codeOf() when the refusal matters. Links and codes are read from the backend's mailbox, and some
 * tests change the clock or the database to let time pass. The tests share one backend, except for
 * the last, which needs another setting.
 */
import { randomUUID } from 'node:crypto';
import { type AuthError, createClient } from '@supabase/supabase-js';
import { expect, test, vi } from 'vitest';
import { ownBackend } from '../test/backend.ts';
import { openMailedLink } from '../test/mailedLink.ts';
import { PUBLIC_KEY } from './tokens.ts';

/**
 * Shared by most tests, so what one of them leaves in the database or the mailbox is there for the
 * next. Random addresses keep their accounts apart.
 */
const backend = await ownBackend();
const PASSWORD = 'correct horse';

/** A client with its own storage, like an app on a separate device. */
function app(address = backend.address, key = PUBLIC_KEY) {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (name: string) => kept.get(name) ?? null,
    setItem: (name: string, value: string) => void kept.set(name, value),
    removeItem: (name: string) => void kept.delete(name),
  };
  // With PKCE, the client keeps a secret verifier in this storage, and a code can be exchanged
  // only together with it. Without automatic refreshing, tokens change only when a test causes it.
  const auth = { storage, flowType: 'pkce', autoRefreshToken: false } as const;
  return createClient(address, key, { auth }).auth;
}

/**
 * The domain ending "invalid" is reserved, so no such address can belong to a real mailbox.
 */
const newAddress = () => `${randomUUID().slice(0, 8)}@test.invalid`;

/**
 * Signs up and stays signed in, which works because the shared backend does not ask for a
 * confirmation. The username is the part of the address before the @, so it is as random as the
 * address.
 */
async function person(email = newAddress()) {
  const auth = app();
  const data = { username: email.split('@')[0], display_name: 'Asha' };
  const { user, session } = await ok(auth.signUp({ email, password: PASSWORD, options: { data } }));
  if (!user || !session) throw new Error('Nobody was signed in.');
  return { email, auth, user, session };
}

type Outcome = { data: unknown; error: AuthError | null };

/**
 * The client returns errors instead of throwing them. Throwing here stops a test at the step that
 * failed, and lets the type of the data be that of a successful answer.
 */
async function ok<Answer extends Outcome>(answer: Promise<Answer>) {
  const { data, error } = await answer;
  if (error) throw error;
  return data as Extract<Answer, { error: null }>['data'];
}

/**
 * Gives undefined if the call succeeds, so comparing it with a code also fails when nothing was
 * refused.
 */
const codeOf = async (answer: Promise<Outcome>) => (await answer).error?.code;

/**
 * The result is where the link leads, as a URL from which tests read either a code or an error
 * code.
 */
const follow = async (link: string | undefined) => new URL(await openMailedLink(link));

/**
 * Takes the first match. The phone test asks repeatedly for one number, so it relies on the latest
 * message being found first.
 */
const mailTo = (address: string) => backend.mailbox.messages.find(({ to }) => to === address);

test('an account signs in with its password, on another device too', async () => {
  const asha = await person();
  await ok(asha.auth.updateUser({ data: { halu_theme: 'midnight' } }));

  // The address is typed in capitals and must still find the same account.
  const { user } = await ok(
    app().signInWithPassword({ email: asha.email.toUpperCase(), password: PASSWORD }),
  );
  // The display name from the sign-up is still there beside the theme, so a change adds to the
  // metadata instead of replacing it.
  expect(user).toMatchObject({
    id: asha.user.id,
    email: asha.email,
    user_metadata: { display_name: 'Asha', halu_theme: 'midnight' },
    identities: [{ provider: 'email' }],
  });
});

test('a refused sign-up or sign-in returns an error code with the reason', async () => {
  const { email } = await person();
  const password = PASSWORD;
  expect(await codeOf(app().signUp({ email, password }))).toBe('user_already_exists');
  expect(await codeOf(app().signUp({ email: newAddress(), password: 'seven77' }))).toBe(
    'weak_password',
  );
  expect(await codeOf(app().signUp({ email: 'nobody', password }))).toBe('validation_failed');
  expect(await codeOf(app().signUp({ email: 'a\0@test.invalid', password }))).toBe(
    'validation_failed',
  );
  // A wrong password and an unknown address give the same code, so the answer does not tell which
  // addresses have an account.
  for (const attempt of [
    { email, password: 'wrong' },
    { email: newAddress(), password },
  ])
    expect(await codeOf(app().signInWithPassword(attempt))).toBe('invalid_credentials');
});

test('the sign-up hook can refuse an account with a reason, a trigger cannot', async () => {
  // The condition limits the trigger to the username "broken", because it stays in the shared
  // database and would otherwise refuse the sign-ups of later tests.
  await backend.database.asOwner((query) =>
    query(`
      create function public.refuse() returns trigger language plpgsql as $$
        begin raise exception 'nobody reads this'; end
      $$;
      create trigger refuse before insert on auth.users for each row
        when (new.raw_user_meta_data ->> 'username' = 'broken') execute function public.refuse()`),
  );
  // Keeps the expected error out of the test output and records it for the check below.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const signUp = (username: string) =>
    app().signUp({ email: newAddress(), password: PASSWORD, options: { data: { username } } });

  expect((await signUp('asha')).error).toBeNull();
  // The email address is new at each sign-up, so only the username can be the reason for this
  // refusal.
  expect((await signUp('asha')).error?.message).toBe('That username is already taken.');
  // The client learns only that the server failed. The trigger's own words go to the log.
  expect((await signUp('broken')).error?.status).toBe(500);
  expect(String(log.mock.calls)).toContain('nobody reads this');
  log.mockRestore();
});

test('a lost refresh can be repeated, but an older token ends the session', async () => {
  const { auth, session } = await person();
  // A fresh client sends the given token, so the session that the first device has stored stays as
  // it was.
  const refresh = (refresh_token: string) => ok(app().refreshSession({ refresh_token }));

  const lost = await refresh(session.refresh_token);
  // Stands for a client that never got the first answer. The same token must lead to the same
  // successor, not to a second one.
  const again = await refresh(session.refresh_token);
  expect(again.session?.refresh_token).toBe(lost.session?.refresh_token);
  // Using the successor makes the original token two steps old, so it can no longer pass as a
  // repeated request.
  const next = await refresh(again.session?.refresh_token ?? '');

  await expect(refresh(session.refresh_token)).rejects.toMatchObject({
    code: 'refresh_token_already_used',
  });
  // The newest token was never used, but it fails as well, because the reuse of the old one ended
  // the whole session.
  await expect(refresh(next.session?.refresh_token ?? '')).rejects.toMatchObject({
    code: 'refresh_token_not_found',
  });
  // The client notices this with its next request, and then removes the session.
  expect((await auth.getUser()).error?.name).toBe('AuthSessionMissingError');
  expect((await auth.getSession()).data.session).toBeNull();
});

test('signing out ends the session of this device, of the others, or of all', async () => {
  const { email, auth: phone } = await person();
  const signIn = async () => {
    const device = app();
    await ok(device.signInWithPassword({ email, password: PASSWORD }));
    return device;
  };
  const isIn = async (device: typeof phone) => !(await device.getUser()).error;
  // Together with the phone from the sign-up, the account now has four sessions.
  const [tablet, browser, old] = [await signIn(), await signIn(), await signIn()];

  await old.signOut({ scope: 'local' });
  expect(await Promise.all([phone, tablet, browser, old].map(isIn))).toEqual([
    true,
    true,
    true,
    false,
  ]);
  // The tablet keeps its own session, while the phone and the browser lose theirs.
  await tablet.signOut({ scope: 'others' });
  expect(await Promise.all([phone, tablet, browser].map(isIn))).toEqual([false, true, false]);
  // Adds a second session, so that the next sign-out, which has no scope and therefore means all
  // devices, has more than the tablet's own to end.
  await signIn();
  await tablet.signOut();
  // Selects no columns, since the number of rows is enough: one empty object for each session
  // left.
  const left = await backend.database.asOwner((query) =>
    query('select from auth.sessions join auth.users on users.id = user_id where email = $1', [
      email,
    ]),
  );
  expect(left).toEqual([]);
});

test('a reset link works once, and only on the device that requested it', async () => {
  const { email, auth: other } = await person();
  const device = app();
  const events: string[] = [];
  device.onAuthStateChange((event) => void events.push(event));

  // An unknown address gets no error, so the request does not reveal whether an account exists.
  await ok(device.resetPasswordForEmail(newAddress()));
  await ok(device.resetPasswordForEmail(email, { redirectTo: 'halu://reset' }));
  const { link } = mailTo(email) ?? {};
  const back = await follow(link);
  expect(back.href).toMatch(/^halu:\/\/reset\?code=/);
  // Opening the link a second time still redirects, but with an error code in place of a sign-in
  // code.
  expect((await follow(link)).searchParams.get('error_code')).toBe('otp_expired');

  const code = back.searchParams.get('code') ?? '';
  await app().resetPasswordForEmail(newAddress());
  const thief = app();
  // This request gives the thief a verifier, but one that belongs to another request, so it does
  // not fit the code.
  await thief.resetPasswordForEmail(newAddress());
  expect(await codeOf(thief.exchangeCodeForSession(code))).toBe('bad_code_verifier');
  // The failed attempt must not have used up the code, or the rightful device could not sign in.
  await ok(device.exchangeCodeForSession(code));
  // The event may arrive after the exchange has returned, so the test waits for it.
  await expect.poll(() => events).toContain('PASSWORD_RECOVERY');

  expect(await codeOf(device.updateUser({ password: PASSWORD }))).toBe('same_password');
  await ok(device.updateUser({ password: 'battery staple' }));
  // The device from the sign-up is signed out, because a new password ends the other sessions.
  expect((await other.getUser()).error?.name).toBe('AuthSessionMissingError');
  await ok(app().signInWithPassword({ email, password: 'battery staple' }));
});

test('a reset link signs in only within five minutes of the request', async () => {
  const { email } = await person();
  const device = app();
  await ok(device.resetPasswordForEmail(email));
  const code = (await follow(mailTo(email)?.link)).searchParams.get('code') ?? '';
  // Five minutes are 300,000 ms, so the clock now stands one second past the limit.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 301_000);
  const refusal = await codeOf(device.exchangeCodeForSession(code));
  // Restored before the check, so that a failure does not leave the wrong time to later tests.
  clock.mockRestore();
  expect(refusal).toBe('flow_state_expired');
});

test('a phone code works for the last account that requested it, and for a minute', async () => {
  const [asha, bela] = [await person(), await person()];
  const phone = '+919876543210';
  const verify = (token: string) => app().verifyOtp({ phone, token, type: 'phone_change' });
  const askForCode = async ({ auth }: typeof asha) => {
    await ok(auth.updateUser({ phone }));
    return mailTo(phone)?.code ?? '';
  };
  // Moves the time of sending back instead of waiting. Both the expiry of a code and the pause
  // between two requests depend on it.
  const minutePasses = () =>
    backend.database.asOwner((query) =>
      query(`update auth.users set phone_change_sent_at = phone_change_sent_at - interval '1 minute'
             where phone_change_sent_at is not null`),
    );

  // Bela requests a code for Asha's number, before Asha does and again later.
  const first = await askForCode(bela);
  const late = await askForCode(asha);
  // Bela's code is refused although it is fresh, because Asha has asked for the same number since.
  expect(await codeOf(verify(first))).toBe('otp_expired');
  expect(await codeOf(asha.auth.updateUser({ phone }))).toBe('over_sms_send_rate_limit');
  await minutePasses();
  expect(await codeOf(verify(late))).toBe('otp_expired');

  await askForCode(bela);
  const code = await askForCode(asha);
  const { session } = await ok(verify(code));
  // The number is stored without its plus sign.
  expect(session?.user).toMatchObject({ id: asha.user.id, phone: '919876543210' });
  expect(await codeOf(verify(code))).toBe('otp_expired');
  // With the minute over, the pause between requests cannot be the reason for the refusal. What
  // remains is that the number now belongs to Asha.
  await minutePasses();
  expect(await codeOf(bela.auth.updateUser({ phone }))).toBe('phone_exists');
});

test('only our own functions can create a sign-in link, which works once and expires', async () => {
  const { email, user } = await person();
  const request = { type: 'magiclink', email } as const;
  expect(await codeOf(app().admin.generateLink(request))).toBe('not_admin');

  // The key is a token with the service role, signed by this backend, which is what sets this
  // client apart from the one refused above.
  const service = app(backend.address, backend.tokens.sign({ role: 'service_role' }));
  const { properties } = await ok(service.admin.generateLink(request));
  const key = { type: 'magiclink', token_hash: properties?.hashed_token ?? '' } as const;
  expect((await ok(app().verifyOtp(key))).user?.id).toBe(user.id);
  expect(await codeOf(app().verifyOtp(key))).toBe('otp_expired');

  const late = (await ok(service.admin.generateLink(request))).properties?.hashed_token ?? '';
  // Lets the unused token expire at once, so the refusal below cannot come from an earlier use.
  await backend.database.asOwner((query) =>
    query('update auth.one_time_tokens set expires_at = now() where user_id = $1', [user.id]),
  );
  expect(await codeOf(app().verifyOtp({ type: 'magiclink', token_hash: late }))).toBe(
    'otp_expired',
  );
});

/** Chooses an account on the page that stands in for Google. Returns where that leads to. */
async function choose(page: string | null | undefined, email: string) {
  const answer = await fetch(page ?? '', {
    method: 'POST',
    body: new URLSearchParams({ email }),
    redirect: 'manual',
  });
  return new URL(answer.headers.get('location') ?? '');
}

test('signing in with Google opens the existing account with the same email address', async () => {
  const { email, user } = await person();
  const device = app();
  const google = { provider: 'google', options: { redirectTo: 'halu://auth-callback' } } as const;
  const { url } = await ok(device.signInWithOAuth(google));
  // The page offers the address of the existing account as a choice.
  expect(await (await fetch(url ?? '')).text()).toContain(email);

  const back = await choose(url, email);
  const { session } = await ok(device.exchangeCodeForSession(back.searchParams.get('code') ?? ''));
  // The id is that of the password account, which now lists both ways to sign in.
  expect(session).toMatchObject({
    provider_token: expect.any(String),
    provider_refresh_token: expect.any(String),
    user: { id: user.id, app_metadata: { providers: ['email', 'google'] } },
  });
});

test('a linked Google account signs in to the account that it was linked to', async () => {
  const [asha, bela] = [await person(), await person()];
  const other = newAddress();
  const google = { provider: 'google', options: { redirectTo: 'halu://auth-callback' } } as const;

  const linking = await ok(asha.auth.linkIdentity(google));
  // Completes the link with an address that differs from Asha's, so the later sign-in cannot find
  // her account by its email address.
  await choose(linking.url, other);
  const device = app();
  const back = await choose((await ok(device.signInWithOAuth(google))).url, other);
  const { user } = await ok(device.exchangeCodeForSession(back.searchParams.get('code') ?? ''));
  expect(user.id).toBe(asha.user.id);

  // The Google account is already Asha's, so Bela's attempt returns with an error code in the
  // address.
  const refused = await choose((await ok(bela.auth.linkIdentity(google))).url, other);
  expect(refused.searchParams.get('error_code')).toBe('identity_already_exists');
});

test("a sign-in leads back only to this machine or to the app's own links", async () => {
  // Maps each requested place to the one reached. In the fourth, "localhost" is merely a user name
  // before the @, and in the fifth it is part of a longer host name. The last has a local host but
  // a script as its scheme. Refused places lead to the backend's own address.
  const places = {
    'halu://auth-callback': 'halu://auth-callback',
    'http://two.localhost:81/auth-callback': 'http://two.localhost:81/auth-callback',
    'https://elsewhere.example/': `${backend.address}/`,
    'http://localhost@elsewhere.example/': `${backend.address}/`,
    'http://localhost.elsewhere.example/': `${backend.address}/`,
    'javascript://localhost/%0Aalert(1)': `${backend.address}/`,
  };
  for (const [redirectTo, place] of Object.entries(places)) {
    const { url } = await ok(
      app().signInWithOAuth({ provider: 'google', options: { redirectTo } }),
    );
    // The query is cut off before comparing, because it differs at each sign-in.
    expect((await choose(url, newAddress())).href.split('?')[0]).toBe(place);
  }
});

test('signing up does not reveal existing accounts if addresses must be confirmed', async () => {
  // The setting belongs to a whole backend, so this test starts another one.
  const strict = await ownBackend({ confirmsEmail: true });
  const email = newAddress();
  const device = app(strict.address);
  const signUp = () => device.signUp({ email, password: PASSWORD });
  const signIn = () => device.signInWithPassword({ email, password: PASSWORD });

  expect(await ok(signUp())).toMatchObject({ session: null, user: { email } });
  expect(await codeOf(signIn())).toBe('email_not_confirmed');
  // Opening the link confirms the address. The code it returns needs the verifier of the device
  // that signed up.
  const back = await follow(strict.mailbox.messages[0]?.link);
  await ok(device.exchangeCodeForSession(back.searchParams.get('code') ?? ''));
  await ok(signIn());

  // The answer has the form of a first sign-up, without an error. Only the empty list of
  // identities differs.
  expect(await ok(app(strict.address).signUp({ email, password: 'another one' }))).toMatchObject({
    session: null,
    user: { email, identities: [] },
  });
  // The one message is from the first sign-up, so the second attempt sent none.
  expect(strict.mailbox.messages).toHaveLength(1);
});
