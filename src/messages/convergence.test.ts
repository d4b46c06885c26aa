/*
 * Sends random messages, reactions, edits and deletions from three devices over a network that
 * fails, repeats and delays requests, and checks that each chat ends up the same for its members.
 * Chitra is offline meanwhile, so she has to catch up with everything later, is cut off while
 * loading, and goes on after a restart. Only then do all devices get a working network, read both
 * chats to their beginning and get compared through `shown`. The counts at the end prove that
 * nothing was lost or doubled.
 */
import { expect, test, vi } from 'vitest';
import { flood, texts } from '../../test/flood';
import { type Network, offline, online } from '../../test/network';
import { type Person, people } from '../../test/person';
import { oneOf, random, SEED } from '../../test/random';
import { allowWarnings } from '../../test/warnings';

/** Set `SOAK=1` for the long run. */
const COUNT = process.env.SOAK ? 1000 : 60;
const AWAY_COUNT = process.env.SOAK ? 2500 : 100;

/** The server fails, loses its response, runs a request twice, or responds late. */
const unreliable: Network = async (send) => {
  // Built anew for each failure, because the body of a `Response` can be read only once.
  const failure = () => new Response('{}', { status: 500 });
  switch (random(12)) {
    case 0:
      return failure();
    case 1:
      // The request takes effect although the sender sees a failure, so a retry repeats something
      // that the server may already have done.
      return send().then(failure);
    case 2:
      return send().then(send);
    case 3:
      await new Promise((resolve) => setTimeout(resolve, random(30)));
      return send();
    default:
      return send();
  }
};

test(`everybody ends with the same chats, whatever happens on the way (SEED=${SEED})`, {
  timeout: 900_000,
}, async () => {
  allowWarnings(/failed|not loaded|could not/);
  const [asha, bela, chitra] = await people('asha', 'bela', 'chitra');
  const tablet = await asha.takesTablet();
  const direct = await asha.startsChat(bela);
  const group = await asha.startsGroup('Trip', bela, chitra);
  // Chitra is no writer because she is offline during the loop, and she is not in the direct chat.
  const [writers, everybody] = [
    [asha, tablet, bela],
    [asha, tablet, bela, chitra],
  ];

  const others: string[] = [];
  for (let n = 0; n < 10; n++) others.push(await bela.startsGroup(`Other ${n}`, chitra));

  chitra.phone.setNetwork(offline);
  for (const { phone } of writers) phone.network = unreliable;
  const changes: Promise<unknown>[] = [];
  for (let n = 0; n < COUNT; n++) {
    const writer = oneOf(writers);
    const chat = oneOf([direct, group]);
    if (random(4) === 0) await looksAt(writer, chat);
    let message = await writer.sends(chat, `message ${n}`);
    // Goes on until the message is out, since the final count needs each of the `COUNT` messages
    // exactly once. The record is read again because the status in `message` is that of the
    // previous attempt.
    while (message.status === 'failed') {
      await writer.messages.retry(message);
      message = (await writer.phone.app.databaseService.getMessage(message.id)) ?? message;
    }
    // Not awaited here, so that changes overlap with later messages. One that fails is ignored:
    // the devices only have to agree on the outcome.
    changes.push(change(writer, chat).catch(() => {}));
  }
  await Promise.all(changes);
  // In the long run, these are more messages than a chain can skip. The last one is in the group,
  // which Chitra opens first.
  bela.phone.network = online;
  await flood(
    bela.phone.app,
    texts(AWAY_COUNT, (n) => (n < AWAY_COUNT - 1 ? oneOf(others) : group)),
  );

  chitra.phone.setNetwork(online);
  // If the load ended before the phone died, the restart would test no interruption, so `hasDied`
  // has to be true.
  const hasDied = await chitra.phone.diesAt(50 + random(COUNT), () => chitra.chats.load());
  expect(hasDied).toBe(true);
  await chitra.restarts();
  chitra.startsApp();
  chitra.phone.network = unreliable;
  await looksAt(chitra, group);

  for (const { phone } of everybody) {
    phone.setNetwork(online);
    phone.setInForeground(true);
  }
  for (const [chat, members] of [
    [direct, writers],
    [group, everybody],
  ] as const) {
    // `shown` sees only loaded messages, so each member first loads the whole history.
    for (const member of members) await reads(member, chat);
    await vi.waitFor(() => {
      for (const member of members) expect(shown(member, chat)).toEqual(shown(asha, chat));
    }, 20_000);
    for (const member of members)
      await member.seesTicks(chat, ...ownMessages(member, chat).map(() => 'read' as const));
  }
  // The loop's messages plus the one flooded text in the group. Deleted messages count too,
  // because `shown` keeps them.
  expect(shown(asha, direct).length + shown(asha, group).length).toBe(COUNT + 1);
  const { databaseService } = chitra.phone.app;
  expect(await databaseService.getUnavailableMessages()).toEqual([]);
  const missed = await Promise.all(others.map((id) => databaseService.getMessages(id, AWAY_COUNT)));
  expect(missed.flat()).toHaveLength(AWAY_COUNT - 1);
});

const ownMessages = ({ messages }: Person, chat: string) =>
  (messages.chats[chat]?.messages ?? []).filter(({ isOwn }) => isOwn);

async function change(person: Person, chat: string) {
  const { messages } = person;
  const list = messages.chats[chat]?.messages ?? [];
  // The newest own message that is not yet deleted for everyone. Without one, an edit or deletion
  // does nothing.
  const own = ownMessages(person, chat).findLast(({ revokedAt }) => !revokedAt);
  switch (random(8)) {
    case 0:
    case 1:
      return messages.react(oneOf(list), oneOf(['👍', '🎉', null]));
    case 2:
      return own && messages.edit(own, `edited ${random(1000)}`);
    case 3:
      return own && messages.deleteMessage(own, true);
    default:
      return;
  }
}

async function looksAt(person: Person, chat: string) {
  const { openConversationId } = person.chats;
  // Closes even the same chat, so that it is really opened again.
  if (openConversationId) person.closes(openConversationId);
  await person.opens(chat);
}

async function reads(person: Person, chat: string) {
  await looksAt(person, chat);
  while (person.messages.chats[chat]?.hasMore) await person.messages.loadOlder(chat);
}

/**
 * Leaves out `isOwn`, which differs between sender and recipient.
 */
const shown = ({ messages }: Person, chat: string) =>
  (messages.chats[chat]?.messages ?? []).map(
    ({ id, content, createdAt, reactions, revokedAt }) => ({
      id,
      content,
      createdAt,
      reactions,
      isDeleted: revokedAt !== null,
    }),
  );
