import { expect, test } from 'vitest';
import { Person, people } from '../test/person.ts';
import { PASSWORD } from './accountSteps.ts';
import { holdBeforeCamera, photoOfCode, textInCode } from './camera.ts';
import { desktop, idOf, phone, visitor } from './visitor.ts';

test('scanning a QR code verifies the safety number, until the other person adds a device', async () => {
  const [asha, bela] = await Promise.all([
    visitor('asha', { ...desktop, colorScheme: 'dark' }),
    visitor('bela', { ...phone, colorScheme: 'light' }),
  ]);
  await Promise.all([asha.signsUp(), bela.signsUp()]);
  const photos = await Promise.all(
    [asha, bela].map(async (who) => {
      await who.presses('Contacts');
      await who.presses('My QR code');
      await who.sees('This code carries a fingerprint');
      const photo = await photoOfCode(who);
      expect(await textInCode(who, photo)).toMatch(
        RegExp(`^halu://u/${who.username}\\?fp=\\d{30}$`),
      );
      return photo;
    }),
  );

  await holdBeforeCamera(bela, photos[0] ?? Buffer.of());
  await bela.presses('Scan a code');
  await bela.sees('Includes key check');
  await bela.presses('Message');
  await bela.sees('asha’s encryption keys match the code.');
  await bela.presses('Got it');
  await bela.writes('It is me');
  await bela.presses('Verify safety number');
  const number = await bela.page.getByRole('group', { name: /^\d{5} / }).getAttribute('aria-label');
  await bela.presses('Back');

  await asha.presses('Back');
  await asha.page.getByRole('group', { name: 'bela' }).getByLabel('bela, open profile').click();
  await asha.presses('Safety number');
  await asha.sees(String(number));

  await bela.presses('asha, open profile');
  await bela.sees('Safety number verified');

  const tablet = new Person('asha');
  await tablet.account.login(`${asha.username}@halu.test`, PASSWORD);
  await bela.presses('Safety number');
  await bela.sees('Safety number changed');
  await bela.presses('Back');
  await bela.sees('Not verified yet');
  await bela.presses('Safety number');
  await bela.presses('Mark as verified');
  await bela.presses('Got it');
  await bela.presses('Back');
  await bela.sees('Safety number verified');
});

test('a blocked person cannot write or call until unblocked, and can be reported', async () => {
  const [asha, [bela]] = await Promise.all([visitor('asha'), people('bela')]);
  await asha.signsUp();
  const { conversationRepository } = bela.phone.app;
  const chat = await conversationRepository.createDirectConversation(await idOf(asha, bela));
  const write = (body: string) =>
    bela.phone.app.postMessage(bela.phone.app.requireSession(), {
      id: crypto.randomUUID(),
      conversationId: chat,
      payload: { t: 'text', body },
      expiresAt: () => null,
    });
  const ring = async () => {
    const call = {
      p_conversation_id: chat,
      p_call_type: 'voice',
      p_device_id: bela.account.deviceId,
    };
    return (await bela.phone.app.supabase.rpc('start_direct_call', call)).error?.message;
  };
  await write('Buy now');

  await asha.opensChat('bela');
  await asha.presses('Chat options');
  await asha.presses('View profile');
  await asha.presses('Block bela');
  await asha.presses('Block');
  await asha.sees('They currently cannot message or call you');
  await expect(write('Last chance')).rejects.toThrow();
  expect(await ring()).toBe('You cannot call this person.');

  await asha.presses('Report bela');
  const stored = asha.page.waitForResponse(/\/rest\/v1\/reports/);
  await asha.presses('Spam');
  expect((await stored).status()).toBe(201);
  expect((await stored).request().postDataJSON()).toEqual({
    reported_user_id: bela.id,
    reason: 'spam',
    conversation_id: chat,
  });
  await asha.presses('Got it');

  await asha.presses('Unblock bela');
  await asha.sees('Stop messages and calls from this person');
  await write('Sorry');
  await asha.presses('Back');
  await asha.sees('Sorry');

  // Block the realtime connection, because the app loads the chats when it connects.
  await asha.page.context().routeWebSocket(/realtime/, () => {});
  await asha.opensHalu('/contacts');
  await asha.sees('Call bela');
  await asha.presses('Find friends from contacts');
  await asha.presses('Check my contacts');
  await asha.sees('Contacts are only available in the Halu mobile app.');

  await asha.page.close();
  expect(await ring()).toBeUndefined();
});
