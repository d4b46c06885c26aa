/*
 * Runs the payment service on the devices of several test people and checks what each of them ends
 * up with. Messages need time to reach another device, so the tests wait with hasCard or
 * expect.poll before they look at the other side. The gateway for payment links is started once
 * for the file and used by the last test, which routes the link requests to it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { offline, online } from '../../../test/network';
import { startPaymentGateway } from '../../../test/paymentGateway';
import { type Person, people } from '../../../test/person';
import { expectWarnings } from '../../../test/warnings';
import type { PaymentMessage } from './paymentService';
import { paymentActions } from './paymentView';

const gateway = await startPaymentGateway();
const payments = (who: Person) => who.phone.app.paymentService;

/** Waits until the person's device has `count` payment cards, the newest of them in this state. */
async function hasCard(who: Person, count: number, state: object): Promise<PaymentMessage> {
  const states = async () => (await payments(who).history()).map(({ ext }) => ext.state);
  // Matching an array also compares its length, and {} matches a card in any state. For a count of
  // 3 the expected list is [state, {}, {}], so only the first card, the newest, is checked
  // closely.
  await expect.poll(states).toMatchObject([state, ...Array(count - 1).fill({})]);
  return (await payments(who).history())[0] as PaymentMessage;
}

async function twoInAChat() {
  const [asha, bela] = await people('asha', 'bela');
  return { asha, bela, chat: await asha.startsChat(bela) };
}

test('a payment request stays pending if the report fails, and cannot be cancelled once it is paid', async () => {
  const { asha, bela, chat } = await twoInAChat();
  const request = () => payments(asha).requestMoney(chat, 25_000, 'Lunch & tea', bela.id);
  // No address is saved yet, so the request is refused before there is a card that nobody could
  // pay.
  await expect(request()).rejects.toThrow('Add your UPI id');
  await payments(asha).setMyUpi(' Asha@OKBANK ', '');
  const asked = await request();
  const card = await hasCard(bela, 1, { status: 'pending' });
  // The input comes out tidied: spaces around the address are gone, the part after the @ is in
  // lower case, and the & has left the note. The empty name was replaced by the person's own.
  expect(card.ext.card).toMatchObject({
    payeeVpa: 'Asha@okbank',
    payeeName: 'asha',
    note: 'Lunch tea',
  });

  bela.phone.setNetwork(offline);
  await expect(payments(bela).setStatus(card, 'paid')).rejects.toThrow();
  bela.phone.setNetwork(online);
  // The report failed while offline, so the card must not stay marked as paid on the payer's own
  // device.
  await hasCard(bela, 1, { status: 'pending' });

  // The reference is cleaned as well: the colon, the # and the outer spaces disappear, while the
  // hyphen and the slash stay.
  await payments(bela).setStatus(card, 'paid', ' UTR: #12-3/4 ');
  await hasCard(asha, 1, { status: 'paid', txnRef: 'UTR 12-3/4' });
  // Works because the line before has waited until the requester's device shows the payment as
  // paid. Without that wait, the cancellation could come first and succeed.
  await expect(payments(asha).setStatus(asked, 'cancelled')).rejects.toThrow('any more');
});

test('paying fails with the reason if the server refuses the card, so that nobody pays it', async () => {
  const [asha] = await people('asha');
  const { botRepository, conversationRepository } = asha.phone.app;
  const username = `${asha.username}_bot`;
  await botRepository.create({ name: 'Shop', username, commands: [], isPublic: false });
  const [bot] = await botRepository.myBots();
  const chat = await conversationRepository.createDirectConversation(bot?.userId ?? '');
  expectWarnings(/send failed/i);
  // The bot was only created and no program answers for it, so the send is refused. The promise
  // has to reject with that reason instead of returning a message.
  const paying = payments(asha).pay(chat, { amountPaise: 100, note: '', payeeVpa: 'shop@bank' });
  await expect(paying).rejects.toThrow('isn’t running yet');
});

test('the suggested UPI address is where the other person last was paid or asked to be paid', async () => {
  const { asha, bela, chat } = await twoInAChat();
  const [chitra] = await people('chitra');
  const known = () => payments(asha).knownPayee(chat, bela.id);
  const pay = (who: Person, payeeVpa: string, to?: string, place = chat) =>
    payments(who).pay(place, { amountPaise: 100, note: '', payeeVpa, to });
  // The next four cards must not count as an address of the other person: a payment in another
  // chat, a request with the own address, a payment meant for somebody else, and one that the
  // other person made.
  await pay(asha, 'chitra@bank', undefined, await asha.startsChat(chitra));
  await payments(asha).setMyUpi('asha@bank', '');
  await payments(asha).requestMoney(chat, 100, '');
  await pay(asha, 'other@bank', asha.id);
  await pay(bela, 'asha@bank');
  // History covers all chats, so the payment to the third person is among the four. The newest is
  // the incoming payment, which its receiver can only confirm.
  expect(paymentActions(await hasCard(asha, 4, {}), asha.id)).toEqual(['received']);
  expect(await known()).toBeNull();

  // Names no receiver, but in this chat it counts as paid to the other person, so its address
  // becomes the suggestion.
  const own = (await pay(asha, 'old@bank')) as PaymentMessage;
  expect(paymentActions(own, asha.id)).toEqual(['pay', 'qr', 'report', 'cancel']);
  // This status belongs to the message, not to the payment: a card that wasn't sent offers no
  // actions.
  expect(paymentActions({ ...own, status: 'failed' }, asha.id)).toEqual([]);
  expect(await known()).toMatchObject({ vpa: 'old@bank' });
  await payments(bela).setMyUpi('bela@bank', 'Bela R');
  await payments(bela).requestMoney(chat, 100, '');
  // The newer request replaces the address paid before. It is polled because the request first has
  // to arrive on this device.
  await expect.poll(known).toEqual({ vpa: 'bela@bank', name: 'Bela R' });
});

test('both people see a paid link as verified, and a link to an unknown host is not sent', async () => {
  const { asha, bela, chat } = await twoInAChat();
  expect(await payments(asha).linkStatus()).toEqual({ configured: false, allowed: false });
  // Keeps the real fetch before it is replaced. The stub passes other requests on to it and would
  // call itself without this copy.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    String(url).endsWith('/payment-link')
      ? gateway.answer(new Request(url, init), asha.id)
      : fetch(url, init),
  );
  // Registered with the test, so the real fetch comes back even if an expectation below fails.
  onTestFinished(() => void vi.unstubAllGlobals());

  await payments(asha).requestViaLink(chat, 9950, '', bela.id);
  const own = await hasCard(asha, 1, { status: 'pending' });
  expect(paymentActions(own, asha.id)).toEqual(['check', 'received', 'cancel']);
  expect(paymentActions(await hasCard(bela, 1, {}), bela.id)).toEqual(['pay', 'report', 'decline']);
  // An unpaid link is reported as created and doesn't settle the card. Once the gateway marks it
  // paid, the next check does, and the other device receives the card as verified.
  expect(await payments(asha).checkLink(own)).toBe('created');
  for (const link of gateway.links) link.status = 'paid';
  await payments(asha).checkLink(own);
  await hasCard(bela, 1, { status: 'paid', verified: true });

  gateway.shortHost = 'rzp.io.example';
  await expect(payments(asha).requestViaLink(chat, 9950, '')).rejects.toThrow('Could not create');
  // The refused link left no card behind: the one entry is the request from before.
  expect(await payments(asha).history()).toHaveLength(1);
});
