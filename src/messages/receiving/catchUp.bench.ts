import type { BenchRow } from '../../../test/bench';
import type { Device } from '../../../test/device';
import { flood, texts } from '../../../test/flood';
import { type Person, person } from '../../../test/person';
import { makeChats } from '../../../test/sharedDatabase';

/**
 * Counts what costs time or money on a mobile connection: requests, requests in a row, and bytes.
 */
export async function bench(): Promise<BenchRow[]> {
  const [few, many] = [await withChats(5), await withChats(300)];
  const [startOfFew, startOfMany] = [await start(few.bela), await start(many.bela)];
  // The receipts of the first load have changed a chat.
  for (const { bela } of [few, many]) await load(bela);
  const [returnOfFew, returnOfMany] = [await load(few.bela), await load(many.bela)];

  const before = new Set(many.bela.chats.conversations);
  await many.asha.sends(many.chat, 'one more');
  const { messageRepository, requireSession } = many.bela.phone.app;
  await messageRepository.syncLatest(requireSession(), [many.chat]);
  await many.bela.chats.refreshLocal();
  const replaced = many.bela.chats.conversations.filter((record) => !before.has(record));

  const [inOne, inMany] = [await catchUp(1), await catchUp(100)];
  return [
    {
      what: 'requests in a row to catch up 2,000 messages in one chat',
      count: inOne.inARow,
      aim: 6,
    },
    {
      what: 'requests for 2,000 messages in 100 chats, beyond an idle start',
      count: inMany.requests - inMany.idle.requests,
      aim: 110,
    },
    {
      what: 'requests at a start with 300 chats, 299 empty; aim: with 5',
      count: startOfMany.requests,
      aim: startOfFew.requests,
    },
    {
      what: 'bytes of a return to the list, nothing changed, 300 chats to 5',
      count: returnOfMany.bytes / returnOfFew.bytes,
      aim: 2,
    },
    {
      what: 'records of the list that one message replaces, of 300',
      count: replaced.length,
      aim: 1,
    },
  ];
}

async function withChats(count: number) {
  const [asha, bela] = [await person('asha'), await person('bela')];
  await makeChats(bela.id, count - 1);
  const chat = await asha.startsChat(bela);
  await asha.sends(chat, 'hello');
  return { asha, bela, chat };
}

/** Loads 2,000 messages from a sender whose device is new to the recipient. */
async function catchUp(chatCount: number) {
  const [asha, bela] = [await person('asha'), await person('bela')];
  const chats: string[] = [];
  for (let n = 0; n < chatCount; n++) chats.push(await asha.startsGroup(`Group ${n}`, bela));
  await start(bela);
  const idle = await start(bela);
  await flood(
    asha.phone.app,
    texts(2000, (n) => chats[n % chatCount] ?? ''),
  );
  const traffic = await start(bela);
  const unread = bela.chats.conversations.reduce((sum, { unreadCount }) => sum + unreadCount, 0);
  if (unread !== 2000) throw new Error(`${unread} messages have arrived.`);
  return { ...traffic, idle };
}

/** Counts what the chats need at the app's start, after the account is restored. */
async function start(somebody: Person) {
  await watch(somebody.phone, () => somebody.restarts());
  return load(somebody);
}

const load = (somebody: Person) => watch(somebody.phone, () => somebody.chats.load());

/**
 * Counts traffic until the work is done and no request is running. Bytes include both directions.
 */
async function watch(phone: Device, work: () => Promise<unknown>) {
  const traffic = { requests: 0, inARow: 0, bytes: 0 };
  let running = 0;
  const ask = globalThis.fetch;
  phone.network = async (send) => {
    running++;
    // The request may have waited for any of the earlier responses.
    const place = traffic.inARow + 1;
    const response = await send().finally(() => running--);
    if (isUpkeep(response.url)) return response;
    traffic.requests++;
    traffic.bytes += (await response.clone().arrayBuffer()).byteLength;
    traffic.inARow = Math.max(traffic.inARow, place);
    return response;
  };
  globalThis.fetch = (address, options) => {
    if (!isUpkeep(String(address)))
      traffic.bytes += String(address).length + String(options?.body ?? '').length;
    return ask(address, options);
  };
  await work();
  do await new Promise((resolve) => setTimeout(resolve, 200));
  while (running > 0);
  globalThis.fetch = ask;
  return { ...traffic };
}

/** These requests have their own timer, and nothing waits for them. */
const isUpkeep = (address: string) => address.includes('prekey');
