/*
 * Exercises the bot function, the database's rules for bots and the webhooks against one backend
 * that the whole file shares. Requests go through ask(), makesBot() creates a bot that way, and
 * runs() signs in with the bot's token and adds a device, without which nobody can write to the
 * bot. Where the clients' rights do not suffice, sql() works as the database's owner. Bots of
 * earlier tests may remain, so usernames are random and accounts are compared with an earlier
 * count.
 */
import { randomUUID } from 'node:crypto';
import dns from 'node:dns/promises';
import { createClient, type SupabaseClient } from '@supabase/supabase-js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PUBLIC_KEY } from '../../dev-backend/tokens.ts';
import { type Caller, ownBackend } from '../../test/backend.ts';
import { Sender, senders } from '../tests/sender.fixture.ts';
import { credentialsOf } from './_shared/botToken.ts';

const backend = await ownBackend();
const sql = <Row>(text: string, ...values: unknown[]) =>
  backend.database.asOwner((query) => query<Row & object>(text, values));

async function ask(who: SupabaseClient, body: object) {
  const { data, error } = await who.functions.invoke('bot-admin', { body });
  // supabase-js hands over the response of a refused call as `error.context`. Its text becomes the
  // message of the exception, so that toThrow() can tell one refusal from another.
  if (error) throw new Error((await error.context.json()).error);
  return data;
}

async function makesBot(owner: SupabaseClient, fields: object = {}) {
  const username = `b${randomUUID().slice(0, 8)}_bot`;
  const wish = { action: 'create', username, name: 'Weather', ...fields };
  const { token, botUserId: id } = await ask(owner, wish);
  return { id: id as string, token: token as string, username };
}

/** Signs in and adds a device, as the bot's program does. */
async function runs({ id, token }: { id: string; token: string }): Promise<Sender> {
  const auth = { persistSession: false, autoRefreshToken: false, storageKey: randomUUID() };
  const client = createClient(backend.address, PUBLIC_KEY, { auth });
  const { error } = await client.auth.signInWithPassword(credentialsOf(token));
  if (error) throw error;
  // A UUID has 36 characters. The padding brings it to 43, the length of 32 bytes in base64url,
  // and the random part keeps the keys of devices apart.
  const { data: device } = await client
    .from('devices')
    .insert({ identity_public_key: randomUUID().padEnd(43, 'k') })
    .select('id')
    .single()
    .throwOnError();
  return new Sender(Object.assign(client, { id }) as unknown as Caller, device.id);
}

test('a bot’s token works until it is replaced, and is stored nowhere', async () => {
  const [owner, stranger] = await senders(backend, 'owner', 'stranger');
  const bot = await makesBot(owner.client);
  const program = await runs(bot);
  expect(await program.call('my_id')).toBe(bot.id);
  // Naming the tables instead of columns returns whole rows, so the search covers every column of
  // both.
  const stored = await sql(
    'select users, bots from auth.users, public.bots where id = $1 and user_id = id',
    bot.id,
  );
  expect(JSON.stringify(stored)).not.toContain(credentialsOf(bot.token).password);

  for (const action of ['rotate', 'delete'])
    for (const { client } of [stranger, program])
      await expect(ask(client, { action, botUserId: bot.id })).rejects.toThrow('not one of your');
  await expect(ask(owner.client, { action: 'delete', botUserId: stranger.id })).rejects.toThrow();
  // The refused requests have not even logged the bot out, although the function calls log_out_bot
  // before anything else.
  expect(await program.call('my_id')).toBe(bot.id);

  // Somebody who stole the token has added other ways to sign in.
  await sql(`update auth.users set email = 'thief@halu.test' where id = $1`, bot.id);
  await sql(
    `insert into auth.identities (user_id, provider, provider_id) values ($1, 'google', 'thief')`,
    bot.id,
  );
  const { token } = await ask(owner.client, { action: 'rotate', botUserId: bot.id });
  await expect(program.call('my_id')).rejects.toThrow('Not signed in');
  expect(await owner.call('get_user_device_keys', { p_user_id: bot.id })).toEqual([]);
  expect(await sql(`select from auth.identities where provider_id = 'thief'`)).toEqual([]);
  await expect(runs(bot)).rejects.toThrow('Invalid login credentials');

  // credentialsOf() gets nothing but the token, so this sign-in also proves that the rotation has
  // put the changed email address back.
  const next = await runs({ ...bot, token });
  await ask(owner.client, { action: 'delete', botUserId: bot.id });
  await expect(next.call('my_id')).rejects.toThrow('Not signed in');
  expect(await owner.call('username_available', { p_username: bot.username })).toBe(true);
});

test('a busy bot is deleted in several requests, because the app gives up a request after 20 seconds', async () => {
  const [owner] = await senders(backend, 'owner');
  const bot = await makesBot(owner.client);
  await sql('create sequence public.portions');
  // Pretends that 15 calls are needed. The sequence keeps the count between calls: the first
  // returns 14, the tenth 5 and the fifteenth 0. `security definer` lets the function use the
  // sequence whatever rights its caller has. The replacement stays for later tests, where it
  // returns 0 at once, as greatest() cuts off negative numbers.
  await sql(`create or replace function public.remove_messages_of(p_user uuid) returns integer
    language sql security definer as $$ select greatest(0, 15 - nextval('public.portions'))::integer $$`);
  const remove = () => ask(owner.client, { action: 'delete', botUserId: bot.id });
  // The first request uses up its ten portions while messages are still reported, so the account
  // must stay for the next one. The second gets 4, 3, 2, 1 and 0, and deletes the account at the
  // 0.
  expect(await remove()).toEqual({ hasMore: true });
  expect(await owner.call('my_bots')).toHaveLength(1);
  expect(await remove()).toEqual({});
  expect(await owner.call('my_bots')).toEqual([]);
  // The app repeats the request if the response was lost.
  expect(await remove()).toEqual({});
});

test('a phone code that was requested with a stolen token is refused once the bot has a new token', async () => {
  const [owner] = await senders(backend, 'owner');
  const bot = await makesBot(owner.client);
  const { auth } = createClient(backend.address, PUBLIC_KEY, { auth: { persistSession: false } });
  await auth.signInWithPassword(credentialsOf(bot.token));
  const phone = '+4915112345678';
  expect((await auth.updateUser({ phone })).error).toBeNull();
  // Must come between the request for the code and its use. A code that survived the rotation
  // would confirm the phone number and open a session without the new token.
  await ask(owner.client, { action: 'rotate', botUserId: bot.id });
  const token = String(backend.mailbox.messages.find(({ to }) => to === phone)?.code);
  const typed = await auth.verifyOtp({ phone, token, type: 'phone_change' });
  expect(typed.error?.code).toBe('otp_expired');
});

test('an owner can have ten bots, even if created at once. Bots can own none, and are deleted with their owner', async () => {
  const [owner] = await senders(backend, 'owner');
  const accounts = async () =>
    (await sql(`select from auth.users where email like '%@bots.%'`)).length;
  const before = await accounts();
  const first = await makesBot(owner.client);
  await expect(makesBot(owner.client, { username: first.username })).rejects.toThrow('taken');
  await expect(makesBot(owner.client, { username: 'weather' })).rejects.toThrow('must end in');
  await expect(makesBot(owner.client, { miniAppUrl: 'http://a.example' })).rejects.toThrow();
  await expect(makesBot(backend.signedOut)).rejects.toThrow();
  await expect(makesBot((await runs(first)).client)).rejects.toThrow('can’t own');

  // One bot exists already, so nine of the twelve succeed and three are refused. allSettled()
  // waits for all of them, where all() would stop at the first refusal.
  await Promise.allSettled(Array.from({ length: 12 }, () => makesBot(owner.client)));
  expect(await owner.call('my_bots')).toHaveLength(10);
  // Counts accounts and not only bots, because create() makes the account before the row in
  // `bots`. A refusal at that row must remove the account again.
  expect(await accounts()).toBe(before + 10);

  await sql('delete from auth.users where id = $1', owner.id);
  expect(await accounts()).toBe(before);
});

test('bots cannot look up contacts, so they do not add to what their owner may look up', async () => {
  const [owner] = await senders(backend, 'owner');
  const bot = await runs(await makesBot(owner.client));
  const lookUp = (who: Sender) => who.call('discovery_lookup', { p_prefixes: ['0000'] });
  expect(await lookUp(owner)).toEqual([]);
  await expect(lookUp(bot)).rejects.toThrow('Bots can’t');
});

test('people see bots that are listed or in a chat with them, and only the owner changes a bot or reads its webhook', async () => {
  const [owner, stranger] = await senders(backend, 'owner', 'stranger');
  const [listed, hidden] = [
    await makesBot(owner.client, { isPublic: true }),
    await makesBot(owner.client),
  ];
  // Reads as the stranger, so only rows that they may see come back. False sorts before true,
  // which puts the hidden bot first once it is visible.
  const seen = async () => {
    const { data } = await stranger.client
      .from('bots')
      .select('profile:profiles!bots_user_id_fkey(username)')
      .eq('owner_id', owner.id)
      .order('is_public');
    return data?.map(({ profile }) => Object(profile).username);
  };
  expect(await seen()).toEqual([listed.username]);
  await stranger.startsChat(hidden);
  expect(await seen()).toEqual([hidden.username, listed.username]);

  const change = (who: Sender, changes: object) =>
    who.client.from('bots').update(changes).eq('user_id', listed.id);
  await change(owner, { webhook_url: 'https://hook.example/secret' }).throwOnError();
  // Not checked for an error, because an update that matches no row the caller may change reports
  // none. The owner's list below shows that the address stayed.
  await change(stranger, { webhook_url: 'https://thief.example' });
  // 42501 is the Postgres code for missing rights: the stranger may read the row but not this
  // column. The owner reads it through my_bots.
  expect((await stranger.client.from('bots').select('webhook_url')).error?.code).toBe('42501');
  expect(await stranger.call('my_bots')).toEqual([]);
  expect(await owner.call('my_bots')).toContainEqual(
    expect.objectContaining({ webhook_url: 'https://hook.example/secret' }),
  );

  const start = { command: 'start', description: '' };
  for (const wrong of [
    { owner_id: stranger.id },
    { webhook_url: 'https://10.0.0.1/' },
    { mini_app_url: 'javascript:alert(1)' },
    { commands: [start, start] },
    { commands: [{ ...start, ballast: 'x' }] },
    { commands: start },
  ])
    expect((await change(owner, wrong)).error, JSON.stringify(wrong)).not.toBeNull();
  await change(owner, { commands: [start] }).throwOnError();
});

test('a message to a bot without a device, or to a deleted bot, is refused with an explanation', async () => {
  const [owner] = await senders(backend, 'owner');
  const bot = await makesBot(owner.client);
  const chat = await owner.startsChat(bot);
  await expect(owner.writes(chat)).rejects.toThrow('This bot isn’t running yet.');
  await runs(bot);
  await owner.writes(chat);
  await ask(owner.client, { action: 'delete', botUserId: bot.id });
  await expect(owner.writes(chat)).rejects.toThrow('This account no longer exists.');
});

test('webhooks get only ids, are called only at public addresses, and delay nobody', async () => {
  // Only the first host has nothing but public addresses. `both.example` shows that one local
  // address among them rules out the host, and `mapped.example` has a private IPv4 address in IPv6
  // notation.
  const HOSTS: Record<string, string[]> = {
    'public.example': ['93.184.215.14', '2606:2800::1'],
    'local.example': ['127.0.0.1'],
    'both.example': ['93.184.215.14', '169.254.169.254'],
    'mapped.example': ['::ffff:10.0.0.1'],
    'unique.example': ['fd00::1'],
  };
  const { lookup } = dns;
  const lookUps = vi.spyOn(dns, 'lookup').mockImplementation((async (
    host: string,
    options: object,
  ) => {
    const found = HOSTS[host]?.map((address) => ({
      address,
      family: address.includes(':') ? 6 : 4,
    }));
    return found ?? lookup(host, options);
  }) as typeof lookup);
  const calls: object[] = [];
  const { fetch } = globalThis;
  // Stays unanswered until the test is over. If writing waited for a webhook's answer, writes()
  // below would never return.
  const hanging = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    if (!String(url).startsWith('https:')) return fetch(url, init);
    calls.push({ url, redirect: init.redirect, notice: JSON.parse(String(init.body)) });
    return hanging.promise;
  });
  onTestFinished(() => {
    hanging.resolve(new Response());
    vi.unstubAllGlobals();
    lookUps.mockRestore();
  });

  const [owner] = await senders(backend, 'owner');
  const bots = [];
  for (const host of Object.keys(HOSTS)) {
    const bot = await makesBot(owner.client);
    await sql(
      'update public.bots set webhook_url = $2 where user_id = $1',
      bot.id,
      `https://${host}/in`,
    );
    bots.push(bot);
  }
  const chat = await owner.startsGroup(...bots);
  await owner.writes(chat, { message_type: 'reaction' });
  const { id } = await owner.writes(chat);

  // The lookups may still be under way when writes() returns, hence the polling. Five bots and one
  // message make five lookups. The reaction must add none.
  await expect.poll(() => lookUps.mock.calls.filter(([host]) => host in HOSTS)).toHaveLength(5);
  const notice = { type: 'message', bot_id: bots[0]?.id, conversation_id: chat, message_id: id };
  // toEqual() also rules out extra fields, such as the text. `manual` means that a redirect, which
  // could lead to a local address, is not followed.
  expect(calls).toEqual([{ url: 'https://public.example/in', redirect: 'manual', notice }]);
});
