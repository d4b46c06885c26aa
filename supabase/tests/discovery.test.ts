/*
 * Checks who can be found through a hash of an email address or phone number, and how many lookups
 * a person gets. The tests act as signed-in callers through `lookUp`, `chooses` and `finds`, and
 * use `sql` with the rights of the database owner to change accounts and counters directly. They
 * share one backend.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { type Caller, ownBackend } from '../../test/backend.ts';

const backend = await ownBackend();

const hash = (text: string) =>
  createHash('sha256').update(`halu-discovery-v1|${text}`).digest('hex');
const prefixes = (from: number, count: number) =>
  Array.from({ length: count }, (_, i) => (from + i).toString(16).padStart(4, '0'));
const sql = (text: string, ...values: unknown[]) =>
  backend.database.asOwner((query) => query(text, values));
const lookUp = (who: Caller, p_prefixes: unknown) => who.rpc('discovery_lookup', { p_prefixes });
const chooses = async (who: Caller, p_by_email: boolean, p_by_phone: boolean) =>
  (await who.rpc('set_discoverability', { p_by_email, p_by_phone }).throwOnError()).data;

/**
 * Sends just the first four digits of the hash. The answer can contain other people with the same
 * prefix, so the full hash is compared here.
 */
async function finds(who: Caller, identifier: string) {
  const { data } = await lookUp(who, [hash(identifier).slice(0, 4)]).throwOnError();
  const rows: { identifier_hash: string; user_id: string }[] = data;
  return rows.find((row) => row.identifier_hash === hash(identifier))?.user_id;
}

test('only verified addresses and numbers that their owner has chosen are listed, also after each change', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  const change = (set: string) => sql(`update auth.users set ${set} where id = $1`, asha.id);
  const known = [
    'email|a@halu.test',
    'email|b@halu.test',
    'phone|+919000000001',
    'phone|+919000000002',
  ];
  const listed = async () => {
    const found = await Promise.all(known.map((identifier) => finds(bela, identifier)));
    // Both `email|` and `phone|` have six characters, so this leaves the bare address or number.
    return known.filter((_, at) => found[at] === asha.id).map((one) => one.slice(6));
  };

  // The capital letter and the missing plus sign differ from `known`, so a match also needs both
  // to be normalised before hashing.
  await change(`email = 'A@halu.test', phone = '919000000001'`);
  expect(await listed()).toEqual([]);
  expect(await chooses(asha, true, true)).toMatchObject({
    email_listed: true,
    phone_listed: false,
  });
  expect(await listed()).toEqual(['a@halu.test']);
  // The earlier choice still holds, so confirming the number lists it without another call of
  // `chooses`.
  await change('phone_confirmed_at = now()');
  expect(await listed()).toEqual(['a@halu.test', '+919000000001']);
  await change(`email = 'b@halu.test', phone = '919000000002'`);
  expect(await listed()).toEqual(['b@halu.test', '+919000000002']);
  await change('email_confirmed_at = null');
  expect(await listed()).toEqual(['+919000000002']);
  await chooses(asha, true, false);
  expect(await listed()).toEqual([]);
  // Puts the number back into the index, so that deleting the account has a row to remove.
  await chooses(asha, false, true);
  await sql('delete from auth.users where id = $1', asha.id);
  expect(await sql('select from public.discovery_index where user_id = $1', asha.id)).toEqual([]);
});

test('people find neither themselves nor people who have blocked them, and cannot read the tables', async () => {
  const [asha, bela] = [await backend.signedIn('asha'), await backend.signedIn('bela')];
  await sql(`update auth.users set email = 'asha@halu.test' where id = $1`, asha.id);
  await chooses(asha, true, false);
  expect(await finds(asha, 'email|asha@halu.test')).toBeUndefined();
  expect(await finds(bela, 'email|asha@halu.test')).toBe(asha.id);
  await asha.from('blocks').insert({ blocked_user_id: bela.id }).throwOnError();
  expect(await finds(bela, 'email|asha@halu.test')).toBeUndefined();

  // 42501 is the PostgreSQL code for a missing privilege, which differs from an empty result.
  for (const table of ['discovery_index', 'discovery_choices', 'discovery_lookups'])
    expect((await bela.from(table).select()).error?.code).toBe('42501');
  const { error } = await bela.rpc('verified_identifiers', { p_user_id: asha.id });
  expect(error?.code).toBe('42501');
  // The last case is one prefix more than the 2,000 that the next test sends successfully.
  for (const asked of [[], [''], ['%'], ['ABCD'], ['abc'], [null], null, prefixes(0, 2001)])
    expect((await lookUp(bela, asked)).error?.message).toMatch(/^Ask for/);
});

test('a person can look up 10,000 different prefixes a day, even with parallel requests or other time zones', async () => {
  const asha = await backend.signedIn('asha');
  const batches = [0, 1, 2, 3, 4, 5].map((batch) => prefixes(batch * 2000, 2000));
  const answers = await Promise.all(batches.map((batch) => lookUp(asha, batch)));
  // Six batches of 2,000 are 12,000 prefixes. Five fit into the limit, so exactly one is refused,
  // whichever comes last.
  expect(answers.flatMap(({ error }) => error?.code ?? [])).toEqual(['PT429']);
  // Repeating an answered batch costs nothing, because its prefixes are already counted.
  expect((await lookUp(asha, batches[answers.findIndex(({ error }) => !error)])).error).toBeNull();
  // At any time, the date in one of the two outer time zones differs from the date in UTC.
  for (const zone of ['Pacific/Kiritimati', 'UTC', 'Etc/GMT+12']) {
    // The batches end at 11,999, which is `2edf`, so `ffff` is a new prefix.
    const { error } = await lookUp(asha, ['ffff']).setHeader('prefer', `timezone=${zone}`);
    expect(error?.code, zone).toBe('PT429');
  }
  // Moving the count to the day before stands for waiting until tomorrow.
  await sql('update public.discovery_lookups set day = day - 1 where user_id = $1', asha.id);
  expect((await lookUp(asha, ['ffff'])).error).toBeNull();
});

test('a lookup is not cut off after 1,000 people', async () => {
  // Every hash starts with `eeee`, so one prefix matches all 1,100 people.
  await sql(
    `with people as (insert into auth.users (email) select n from generate_series(1, 1100) n returning id)
     insert into public.discovery_index select id, 'phone', 'eeee' || md5(id::text) from people`,
  );
  expect((await lookUp(await backend.signedIn('asha'), ['eeee'])).data).toHaveLength(1100);
});
