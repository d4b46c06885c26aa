import { expect, test } from 'vitest';
import { ownBackend } from '../../test/backend.ts';
import { blocksFor, runJob, type Sender, senders } from './sender.fixture.ts';

const backend = await ownBackend();
const sql = (text: string, values?: unknown[]) =>
  backend.database.asOwner((query) => query(text, values));

const ago = (interval: string) =>
  sql(`update public.announcements set at = at - $1::interval where true`, [interval]);

test('people can ask for ten minutes what was announced on topics that they may listen to', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const chat = await asha.startsChat(bela);
  const topics = [`conversation:${chat}`, `user:${bela.id}`];
  const asks = (who: Sender, seconds = 40) =>
    who.call('get_announcements', {
      p_seconds: Object.fromEntries([...topics, 'nonsense'].map((topic) => [topic, seconds])),
    });
  await sql('delete from public.announcements where true');
  await asha.writes(chat);
  // The latest announcements are left out, because they may still be arriving.
  expect(await asks(bela)).toEqual({});

  await ago('30 seconds');
  const rows = await sql(
    `select topic, payload ->> 'announcement' as id from realtime.messages
     where payload ->> 'announcement' in (select id::text from public.announcements)
       and topic = any ($1)`,
    [topics],
  );
  const said = Object.fromEntries(rows.map(({ topic, id }) => [topic, [id]]));
  expect(Object.keys(said).sort()).toEqual(topics);
  expect(await asks(bela)).toEqual(said);
  expect(await asks(asha)).toEqual({ [topics[0] ?? '']: said[topics[0] ?? ''] });
  expect(await asks(stranger)).toEqual({});
  expect(await asks(bela, 20)).toEqual({});
  // People cannot list announcements directly, either.
  expect((await bela.client.from('announcements').select().throwOnError()).data).toEqual([]);

  await ago('10 minutes');
  await runJob(backend, 'old announcements');
  expect(await sql('select from public.announcements')).toEqual([]);
});

test('the work for a request does not show strangers on which topics something was announced', async () => {
  const [asha, bela, stranger] = await senders(backend, 'asha', 'bela', 'stranger');
  const [silent, lively] = [`user:${asha.id}`, `user:${bela.id}`];
  await sql(`select public.announce(array[$1], 'said', '{}') from generate_series(1, 500)`, [
    lively,
  ]);
  await ago('30 seconds');
  const reads = (question: string) => blocksFor(backend, stranger, question);
  for (const asks of [
    (topic: string) => `select public.get_announcements('{"${topic}": 60}')`,
    (topic: string) => `select from public.announcements where topic = '${topic}'`,
  ])
    expect(await reads(asks(lively))).toBe(await reads(asks(silent)));
});
