/*
 * Sends cards in chats (polls, events, locations, contacts and payment requests) and checks that
 * the people in the chat see the same state. The first test follows one group through all these
 * kinds, so its later counts depend on the earlier votes. The others cover a poll that ends by
 * itself and a payment link that is verified. Where a card leaves the app, the test catches the
 * address, the download or the QR code and checks its content.
 */
import { text } from 'node:stream/consumers';
import jsQR from 'jsqr';
import { expect, test } from 'vitest';
import { DOUBLE_PRESS_MS } from '../src/ui/doublePress.ts';
import { startPaymentGateway } from '../test/paymentGateway.ts';
import { person } from '../test/person.ts';
import { desktop, idOf, phone, type Visitor, visitor } from './visitor.ts';

/**
 * Started once for the whole file. The payment link test both creates links through it and marks
 * them as paid in its `links`.
 */
const gateway = await startPaymentGateway();

test('in a group, three people vote, answer an invitation, share a location and a contact, and pay', async () => {
  const located = {
    ...desktop,
    permissions: ['geolocation'],
    geolocation: { latitude: 12.9716, longitude: 77.5946 },
  };
  const all = await Promise.all([
    visitor('asha', located),
    visitor('bela', phone),
    visitor('chitra', phone),
  ]);
  const [asha, bela, chitra] = all;
  const [host] = await Promise.all([person('host'), ...all.map((one) => one.signsUp())]);
  const ids = await Promise.all(all.map((one) => idOf(one, host)));
  // The host creates the group but has no browser and never votes, so the counts below come from
  // three people.
  const chat = await host.phone.app.conversationRepository.createGroupConversation('Hikers', ids);
  await Promise.all(all.map((one) => one.opensChat('Hikers')));
  const allSee = (...texts: string[]) =>
    Promise.all(all.flatMap((one) => texts.map((words) => one.sees(words))));
  // Skips a group of options that is still busy, so that a press waits until the previous vote is
  // through. The comma after the name keeps "Rice" from matching a longer option that begins the
  // same.
  const picks = (who: Visitor, name: string) =>
    who.page
      .locator('[role=radiogroup]:not([aria-busy=true])')
      .getByRole('radio', { name: new RegExp(`^${name},`) })
      .click();

  // A long link without spaces, to check that an option on a narrow phone doesn't run out of its
  // row.
  const link = 'https://menu.example/AF1QipNq3rT5xYw8ZkLmV0oPbUeHsJdGcBnMaQwErTyU';
  await composes(asha, 'Poll', {
    Question: 'Lunch?',
    'Option 1': 'Rice',
    'Option 2': 'Dosa',
    'Option 3': link,
  });
  await allSee('Rice, 0 votes');
  // A row whose content is wider than its box has a larger `scrollWidth`.
  const fits = (row: Element) => row.scrollWidth <= row.clientWidth;
  expect(await bela.page.getByRole('radio', { name: link }).evaluate(fits)).toBe(true);
  await Promise.all([picks(asha, 'Rice'), picks(bela, 'Rice'), picks(chitra, 'Dosa')]);
  await allSee('Rice, 2 votes', 'Dosa, 1 vote');

  // Chitra leaves the app while votes change. Picking "Rice" again withdraws Asha's vote, and Bela
  // moves to "Dosa", so Rice goes from 2 to 0 and Dosa from 1 to 2.
  await chitra.page.goto('about:blank');
  await Promise.all([picks(asha, 'Rice'), picks(bela, 'Dosa')]);
  await bela.sees('Rice, 0 votes');
  await asha.presses('Attach');
  await asha.presses('Event');
  await asha.fillsIn('Event name', 'Picnic');
  // Click beside the sheet, late enough not to count as the second click of a double click.
  await asha.page.waitForTimeout(DOUBLE_PRESS_MS);
  await asha.page.mouse.click(5, 5);
  await asha.sees('Delete what you entered?');
  await asha.presses('Cancel');
  await asha.presses('Tomorrow');
  await asha.presses('Send');
  await Promise.all([picks(asha, 'Going'), picks(bela, 'Maybe')]);
  await bela.sees('Maybe, 1');
  // The second press on "Maybe" withdraws the answer, so its count returns to 0.
  await picks(bela, 'Maybe');
  // Chitra must find the votes that changed while she was away. Her own "Going" joins Asha's and
  // makes 2.
  await chitra.opensHalu(`/chat/${chat}`);
  await picks(chitra, 'Going');
  await allSee('Rice, 0 votes', 'Dosa, 2 votes', 'Going, 2', 'Maybe, 0');
  await chitra.presses('Guests');
  await chitra.sees('Going · 2');
  await chitra.page.keyboard.press('Escape');

  await asha.presses('Attach');
  await asha.presses('Location');
  await asha.presses('Send this location');
  // Keeps the address in `window.opened` instead of opening it, so that the test can read it.
  await bela.page.evaluate('window.open = (address) => void (window.opened = address)');
  await bela.presses('Open in Maps');
  expect(await bela.page.evaluate('opened')).toMatch(/\/maps\/search.*query=12.9716,77.5946$/);
  // The semicolon has to be escaped in the saved contact, because it separates fields in a vCard.
  // Of the two phone numbers, "Call" must use the first, without its space and hyphen.
  await composes(asha, 'Contact', { Name: 'Ravi K; Rao', 'Phone numbers': '+91 98765-43210, 12' });
  await bela.presses('Call');
  expect(await bela.page.evaluate('opened')).toBe('tel:+919876543210');
  // Start waiting before the press, otherwise the download could begin unnoticed.
  const download = bela.page.waitForEvent('download');
  await bela.presses('Save contact');
  expect(await text(await (await download).createReadStream())).toContain(
    'FN:Ravi K\\; Rao\r\nTEL',
  );

  await asha.presses('Emoji, stickers and more');
  await asha.presses('Pay');
  // The amount has a thousands separator and one decimal. It must appear as ₹1,250.50 on the
  // button and as 1250.50 in the QR code.
  await asha.fillsIn('Amount in rupees', '1,250.5');
  await asha.fillsIn('What’s it for?', 'चाय');
  await asha.presses('Add your UPI ID first');
  await asha.page.getByPlaceholder('yourname@okbank').fill('asha@okbank');
  await asha.presses('Save');
  await asha.sees('Edit UPI ID');
  await asha.presses('Back');
  await asha.presses('Emoji, stickers and more');
  await asha.sees('You’ll be paid at');
  // Both clicks happen in one go, before the page can react to the first. Just one request may be
  // sent.
  await asha.page.getByRole('button', { name: 'Send request' }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  const payer = ['Pay ₹1,250.50', 'Show QR', 'I’ve paid', 'Decline'];
  // A second request would add its buttons to these lists. Asha, who asked, can confirm or cancel,
  // and the two others can pay.
  await expect
    .poll(() => Promise.all(all.map(paymentButtons)))
    .toEqual([['Mark as received', 'Cancel'], payer, payer]);

  await bela.presses('Pay ₹1,250.50');
  await bela.sees('No UPI app found.');
  await bela.presses('Got it');
  await bela.presses('Show QR');
  // The note is expected percent-encoded as UTF-8, and the reference as HLU followed by 17 word
  // characters.
  expect(await scans(bela, 'QR code for this UPI payment')).toMatch(
    /^upi:\/\/pay\?pa=asha@okbank&pn=asha&am=1250.50&cu=INR&tn=%E0%A4%9A%E0%A4%BE%E0%A4%AF&tr=HLU\w{17}$/,
  );
  await bela.presses('Done');
  await bela.presses('I’ve paid');
  await bela.fillsIn('Transaction reference (optional)', '4711');
  await bela.presses('Paid');
  await allSee('Marked as paid · ref. 4711');
  // Once one person has paid, nobody has a button left on the card, not even Asha.
  expect((await Promise.all(all.map(paymentButtons))).flat()).toEqual([]);
  await bela.opensHalu('/payments');
  await bela.sees('−₹1,250.50');
});

test('a poll ends by itself, and its result is posted', async () => {
  const [asha, bela] = await Promise.all([visitor('asha'), person('bela')]);
  await asha.signsUp();
  bela.startsApp();
  await asha.findsAndOpens(bela);
  // With messages that disappear after a day, a poll of one day would disappear when it ends.
  await bela.chats.load();
  // The timer is in seconds: 86,400 is 24 hours. Of the poll durations, just one hour and no limit
  // may then be offered.
  await bela.messages.setTimer(String(bela.chats.conversations[0]?.id), 86_400);
  await asha.sees('bela set disappearing messages to 24 hours');
  await asha.presses('Attach');
  await asha.presses('Poll');
  await asha.fillsIn('Question', 'Tea?');
  const limits = asha.page.getByRole('group', { name: 'Poll duration' }).getByRole('button');
  expect(await limits.allTextContents()).toEqual(['1 hour', 'No limit']);
  // The options differ only in the case of a letter, and still count as the same.
  await asha.fillsIn('Option 1', 'Yes');
  await asha.fillsIn('Option 2', 'yes');
  await asha.sees('Two options are the same.');
  await asha.fillsIn('Option 2', 'No');
  // Let the poll end after three seconds instead of an hour.
  await asha.page.evaluate(`{
    const { toISOString } = Date.prototype;
    Date.prototype.toISOString = function () {
      const isInAnHour = Math.abs(this - Date.now() - 3_600_000) < 60_000;
      return toISOString.call(isInAnHour ? new Date(this - 3_597_000) : this);
    };
  }`);
  // The changed function takes 3,597,000 ms off a date that is 3,600,000 ms ahead, which leaves
  // 3,000. It leaves dates alone that are not within a minute of one hour from now.
  await asha.presses('Send');
  await asha.sees('Poll ended');
  await expect
    .poll(() => bela.chats.conversations[0]?.lastMessage?.content)
    .toContain('Poll result: Tea?');
});

test('a payment request by link shows "verified" once the link is paid', async () => {
  const [asha, bela] = await Promise.all([visitor('asha'), person('bela')]);
  await asha.signsUp();
  const maker = await idOf(asha, bela);
  // Requests of the page for payment links are answered by the gateway in the test process, in
  // Asha's name. The route must be in place before she sends the request.
  await asha.page.route('**/payment-link', async (route) => {
    const asked = route.request();
    const wish = { method: 'POST', headers: asked.headers(), body: asked.postData() };
    const answer = await gateway.answer(new Request(asked.url(), wish), maker);
    await route.fulfill({ status: answer.status, json: await answer.json() });
  });
  await asha.findsAndOpens(bela);
  await asha.presses('Emoji, stickers and more');
  await asha.presses('Pay');
  await asha.fillsIn('Amount in rupees', '99');
  await asha.presses('Use a payment link');
  await asha.presses('Send request');
  await asha.presses('Check payment');
  await asha.sees('Current status: created');
  await asha.presses('Got it');
  // The page isn't told of the payment. It learns of it when Asha checks again.
  for (const link of gateway.links) link.status = 'paid';
  await asha.presses('Check payment');
  await asha.sees('Paid · verified');
});

async function composes(who: Visitor, kind: string, fields: Record<string, string>) {
  await who.presses('Attach');
  await who.presses(kind);
  for (const [label, words] of Object.entries(fields)) await who.fillsIn(label, words);
  await who.presses('Send');
}

/**
 * Lists the buttons of all payment cards on the screen together, so an additional card shows up as
 * additional buttons.
 */
const paymentButtons = (who: Visitor) =>
  who.page
    .getByRole('article')
    .filter({ hasText: 'Payment ID' })
    .getByRole('button')
    .allInnerTexts();

/** Reads the QR code on the screen with a different library than the app's. */
async function scans(who: Visitor, label: string) {
  const picture = (await who.page.getByRole('img', { name: label }).screenshot()).toString(
    'base64',
  );
  // The picture goes into the page as base64, since the browser can decode a PNG. It comes back as
  // a flat list with four values for each pixel, which is wrapped again in the array type that
  // jsQR takes.
  const { pixels, width, height } = await who.page.evaluate(async (png) => {
    const bytes = Uint8Array.from(atob(png), (sign) => sign.charCodeAt(0));
    const image = await createImageBitmap(new Blob([bytes]));
    const { width, height } = image;
    const canvas = new OffscreenCanvas(width, height).getContext('2d');
    canvas?.drawImage(image, 0, 0);
    return { pixels: [...(canvas?.getImageData(0, 0, width, height).data ?? [])], width, height };
  }, picture);
  return jsQR(Uint8ClampedArray.from(pixels), width, height)?.data;
}
