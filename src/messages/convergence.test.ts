import { expect, test } from 'vitest';
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { Device } from '../../test/device';
import { type Network, offline, online } from '../../test/network';
import { person } from '../../test/person';

/** `SOAK=1` for the long run; `SEED` repeats one that has failed. */
const COUNT = process.env.SOAK ? 1000 : 100;
const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
let state = seed;
function random(limit: number): number {
  state = (state + 0x6d2b79f5) | 0;
  let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) % limit;
}
const oneOf = <T>(items: T[]): T => items[random(items.length)] as T;

/** The server refuses, is late, does everything twice or does it and does not answer. */
const unreliable: Network = async (send) => {
  switch (random(12)) {
    case 0:
      return new Response('{}', { status: 500 });
    case 1:
      return send().then(() => new Response('{}', { status: 500 }));
    case 2:
      return send().then(send);
    case 3:
      await new Promise((resolve) => setTimeout(resolve, random(30)));
      return send();
    default:
      return send();
  }
};

const NAMES = new Map<string, string>();
const session = ({ app }: Device) => app.requireSession();

async function reachable(device: Device) {
  const { deviceId } = session(device);
  await expect
    .poll(async () => {
      const { data } = await device.app.supabase.rpc('get_prekey_status', { p_device_id: deviceId });
      return data?.[0]?.one_time_count;
    })
    .toBeGreaterThan(0);
}

/** As a person would: again and again until it works. */
async function insist<T>(work: () => Promise<T>): Promise<T> {
  for (let tries = 0; ; tries++)
    try {
      return await work();
    } catch (error) {
      if (tries > 30) throw error;
    }
}

async function writes(device: Device, chat: string, body: string) {
  const { messageRepository } = device.app;
  let message: MessageRecord | null = await messageRepository.send(session(device), chat, {
    t: 'text',
    body,
  });
  while (message?.status === 'failed')
    message = await messageRepository.retry(session(device), message);
}

async function catchesUp(device: Device, chats: string[]) {
  const { messageRepository } = device.app;
  for (const chat of chats)
    await insist(() => messageRepository.syncLatest(session(device), chat, NAMES));
  await messageRepository.syncDeletions(session(device));
}

async function shows(device: Device, chat: string) {
  const { messageRepository } = device.app;
  const all: MessageRecord[] = [];
  for (let hasMore = true; hasMore; ) {
    const page = await messageRepository.loadPage(session(device), chat, NAMES, all[0]?.createdAt);
    all.unshift(...page.messages);
    hasMore = page.hasMore;
  }
  return all.map(({ id, content, createdAt, editedAt, revokedAt, reactions }) => ({
    id,
    content,
    createdAt,
    editedAt,
    isRevoked: revokedAt !== null,
    reactions,
  }));
}

test(`three people see the same chats in the end (SEED=${seed})`, { timeout: 600_000 }, async () => {
  const [asha, bela, chitra] = [await person('asha'), await person('bela'), await person('chitra')];
  const tablet = await asha.addsDevice();
  const devices = [asha.phone, tablet, bela.phone, chitra.phone];
  for (const device of devices) await reachable(device);
  const direct = await asha.startsChat(bela);
  const { data: group } = await asha.phone.app.supabase
    .rpc('create_group_conversation', { p_name: 'Trip', p_member_ids: [bela.id, chitra.id] })
    .throwOnError();
  const chats = [direct, group];
  for (const device of devices) await catchesUp(device, device === chitra.phone ? [group] : chats);

  chitra.phone.setNetwork(offline);
  const present = [asha.phone, tablet, bela.phone];
  for (const device of present) device.network = unreliable;
  for (let n = 0; n < COUNT; n++) {
    const device = oneOf(present);
    const chat = oneOf(chats);
    const { messageRepository, messageActions } = device.app;
    await writes(device, chat, `message ${n}`);
    if (random(3) > 0) continue;
    await catchesUp(device, [chat]);
    const { messages } = await messageRepository.loadPage(session(device), chat, NAMES);
    const message = oneOf(messages);
    const own = messages.findLast(({ isOwn, revokedAt }) => isOwn && !revokedAt);
    if (random(3) > 0)
      await messageRepository.react(session(device), message, oneOf(['👍', '❤️', null])).catch(() => {});
    else if (own)
      await (random(2)
        ? messageActions.editMessage(session(device), own, `edited ${n}`)
        : messageActions.deleteForEveryone(session(device), own)
      ).catch(() => {});
  }

  chitra.phone.setNetwork(online);
  const died = await chitra.phone.diesAt(20 + random(COUNT), () => catchesUp(chitra.phone, [group]));
  await chitra.restarts();
  chitra.phone.network = unreliable;
  await catchesUp(chitra.phone, [group]);

  for (const device of devices) device.setNetwork(online);
  for (const device of devices) await catchesUp(device, device === chitra.phone ? [group] : chats);
  const [onPhone, onTablet, atBela] = await Promise.all(present.map((device) => shows(device, direct)));
  expect(onPhone).toEqual(onTablet);
  expect(atBela).toEqual(onPhone);
  const inGroup = await Promise.all(devices.map((device) => shows(device, group)));
  for (const list of inGroup) expect(list).toEqual(inGroup[0]);
  console.log(died, onPhone?.length, inGroup[0]?.length, onPhone?.filter(m => m.isRevoked).length, onPhone?.filter(m => m.reactions.length).length, onPhone?.filter(m=>m.editedAt).length);
});
