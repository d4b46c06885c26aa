import { test, vi } from 'vitest';
import { actorOf, seesTexts, spaceWith } from '@/spaces/backend/hosted/actors.fixture';
import { ownBackend } from '../../test/backend';
import { people } from '../../test/person';

const EVENTS_PER_SECOND = 20;
const backend = await ownBackend({
  delivery: { eventsPerSecond: EVENTS_PER_SECOND, connectMs: 1500 },
});
vi.stubEnv('EXPO_PUBLIC_SUPABASE_URL', backend.address);

test.for<[string, 'direct' | 'group', string]>([
  // No events arrive until the realtime service has reconnected.
  [
    'the service loses its database',
    'direct',
    `select pg_terminate_backend(pid) from pg_stat_activity
     where datname = current_database() and query like 'listen "realtime_messages"'`,
  ],
  // No events arrive for a minute.
  [
    'the rate is used up',
    'group',
    `select realtime.send('{}', 'said', 'elsewhere')
     from generate_series(1, ${60 * EVENTS_PER_SECOND})`,
  ],
])(
  'when %s, open chats and spaces still get new messages, and a %s call rings',
  async ([, kind, silence]) => {
    const [asha, bela] = await people('asha', 'bela');
    const chat = await asha.startsChat(bela);
    const group = await asha.startsGroup('Hikers', bela);
    await bela.opens(chat);
    await asha.sends(chat, 'hello');
    await bela.sees(chat, 'hello');
    // Bela's phone corrects its clock, which was an hour behind.
    bela.phone.clockAheadMs += 3600_000;
    bela.phone.waits(30_000);
    const [ashas, belas] = [actorOf(asha), actorOf(bela)];
    await Promise.all([ashas.starts(), belas.starts()]);
    const { general } = await spaceWith('community', ashas, belas);
    await belas.store.loadMessages(general);

    await backend.database.asOwner((query) => query(silence));
    await Promise.all([asha.sends(chat, 'are you there?'), ashas.says(general, 'Anybody?')]);
    await asha.phone.app.supabase
      .rpc(`start_${kind}_call`, {
        p_conversation_id: kind === 'group' ? group : chat,
        p_call_type: 'voice',
        p_device_id: asha.account.deviceId,
      })
      .throwOnError();
    const halfMinutes = setInterval(() => bela.phone.waits(30_000), 500);
    await bela.sees(chat, 'hello', 'are you there?');
    await bela.seesCall({ status: 'ringing', kind });
    await seesTexts(belas, general).toEqual(['Anybody?']);
    clearInterval(halfMinutes);
  },
);
