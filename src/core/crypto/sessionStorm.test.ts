/*
 * Checks session encryption under random disorder: two people with two devices each write letters
 * to random subsets of these devices, while letters get lost, doubled and delayed and the app gets
 * killed. Each round encrypts one or two letters, adds copies to a queue per device, and then lets
 * each device read at most one queued letter. What is left in the queues is read after the last
 * round. Reading turns an error into its name, so each delivery is checked by comparing one
 * string.
 */
import { expect, test } from 'vitest';
import { type Person, people } from '../../../test/person';
import { oneOf, random, SEED } from '../../../test/random';

/** Set `SOAK=1` for a long run. */
const COUNT = process.env.SOAK ? 2000 : 100;

interface Letter {
  text: string;
  envelope: string;
  context: { conversationId: string; messageId: string; senderDeviceId: string };
  /** Device ids. */
  to: string[];
}

const deviceIdOf = ({ phone }: Person) => phone.app.requireSession().deviceId;

async function write(from: Person, chat: string, text: string, to: string[]): Promise<Letter> {
  const { cryptoManager, keyDirectory } = from.phone.app;
  const devices = await keyDirectory.getConversationRecipients(chat);
  const context = {
    conversationId: chat,
    messageId: crypto.randomUUID(),
    senderDeviceId: deviceIdOf(from),
  };
  const recipients = devices.filter(({ deviceId }) => to.includes(deviceId));
  const envelope = await cryptoManager.encryptMessage(from.id, text, context, recipients);
  return { text, envelope, context, to };
}

async function read(by: Person, { envelope, context }: Letter): Promise<string> {
  const { cryptoManager, keyDirectory } = by.phone.app;
  const { senderDeviceId } = context;
  const sender = (await keyDirectory.getKeys([senderDeviceId])).get(senderDeviceId);
  return cryptoManager
    .decryptMessage(by.id, deviceIdOf(by), envelope, context, sender?.publicKey ?? '')
    .catch((error) => error.name);
}

test(`what arrives can be read, by those it was written for only (SEED=${SEED})`, {
  timeout: 600_000,
}, async () => {
  const [asha, bela] = await people('asha', 'bela');
  const devices = [asha, await asha.takesTablet(), bela, await bela.takesTablet()];
  const ids = devices.map(deviceIdOf);
  const chat = await asha.startsChat(bela);
  /** Letters that have not arrived yet, for each device. */
  const post = devices.map((): Letter[] => []);

  /** Sometimes kills the app during the work. Then restarts it and repeats the work. */
  async function insist<Result>(device: Person, work: () => Promise<Result>): Promise<Result> {
    // The result of a killed run is discarded. A repeated write makes a new message id and a new
    // envelope, but a repeated read gets the same letter again, which must still open.
    if (random(20) === 0) {
      await device.phone.diesAt(random(12), work);
      await device.restarts();
    }
    return work();
  }

  /** Delivers a random one of these letters to the device. */
  async function deliver(device: Person, letters: Letter[]) {
    const [letter] = letters.splice(random(letters.length), 1);
    if (!letter) return;
    const isMeant = letter.to.includes(deviceIdOf(device));
    const text = await insist(device, () => read(device, letter));
    // The second copy of a letter has to give the text again, not an error.
    expect(text).toBe(isMeant ? letter.text : 'NotAddressedToDeviceError');
  }
  const deliverAll = () => Promise.all(devices.map((device, n) => deliver(device, post[n] ?? [])));

  for (let n = 0; n < COUNT; n++) {
    // Two devices may write at the same time.
    const writers = new Set([oneOf(devices), oneOf(devices)]);
    const written = [...writers].map((writer) => {
      // Can leave out all devices, or name the writer's own, whose queue is skipped below.
      const to = ids.filter(() => random(5) > 0);
      return insist(writer, () => write(writer, chat, `letter ${n}`, to));
    });
    for (const letter of await Promise.all(written))
      for (const [to, letters] of post.entries())
        if (ids[to] !== letter.context.senderDeviceId)
          // Some letters are lost, and some arrive twice.
          letters.push(...Array(oneOf([0, 1, 1, 1, 1, 1, 1, 2])).fill(letter));
    // Takes one letter per queue, while a round can add four (two letters, two copies each), so
    // letters pile up and arrive out of order.
    await deliverAll();
  }
  while (post.some((letters) => letters.length > 0)) await deliverAll();
});
