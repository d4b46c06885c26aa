import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { spaceWith, started } from '../src/spaces/backend/hosted/actors.fixture.ts';
import type { Person } from '../test/person.ts';

/** What a person can do in the app, in a browser or on a phone. */
interface Hands {
  signsIn(account: Person): Promise<void>;
  sees(text: string): Promise<void>;
  presses(label: string): Promise<void>;
  fillsIn(label: string, text: string): Promise<void>;
  /** Closes the topmost sheet. */
  pressesBack(): Promise<void>;
  goesTo(address: string): Promise<void>;
  /** Presses the button that opens a file picker, and chooses this file. */
  picks(label: string, name: string, mimeType: string, bytes: Buffer): Promise<void>;
}

export const PICTURE = readFileSync('assets/chat-shortcut.png');

/**
 * Signs in, uses chats, calls, photos and stickers, and returns the id of the chat with the friend.
 */
export async function usesChats(hands: Hands, account: Person, friend: Person) {
  const { pressesAll, picksPicture } = waysOf(hands);
  await hands.signsIn(account);
  const chat = await friend.startsChat(account);

  await hands.sees('New chat');
  await friend.sends(chat, `Only for ${account.name}`);
  await hands.goesTo(`/chat/${chat}`);
  await hands.sees(`Only for ${account.name}`);
  const { callService } = friend.phone.app;
  const peer = { peerId: account.id, peerName: account.name };
  await callService.startCall({ conversationId: chat, ...peer, callType: 'voice' });
  // Wait for both at once, because the ended call is shown only for a moment.
  await Promise.all([friend.seesCall({ endReason: 'declined' }), hands.presses('Decline')]);
  await hands.sees('Chat options');

  await hands.presses('Attach');
  await picksPicture('Gallery');
  await hands.sees('Open photo');
  await pressesAll('Emoji, stickers and more', 'Stickers', 'My stickers');
  await picksPicture('From photo');
  await hands.sees('Sticker ');
  await pressesAll('Halu Faces', 'Sticker 😎', 'Emoji, stickers and more', 'Emoji', '😃');
  await hands.pressesBack();
  return chat;
}

/** Uses each feature that stores something on the device. */
export async function usesEveryFeature(hands: Hands, account: Person, friend: Person) {
  const { pressesAll, picksPicture } = waysOf(hands);
  const [chat, { spaceId, general }] = await Promise.all([
    usesChats(hands, account, friend),
    started(account).then((owner) => spaceWith('private', owner)),
  ]);

  await hands.goesTo('/stories');
  await pressesAll('New story', 'Photo or video');
  await picksPicture('Gallery');
  await hands.sees('Remove photo');
  await hands.presses('Share story');
  await hands.sees('My story');

  await hands.goesTo(`/space/${spaceId}/${general}`);
  await pressesAll('GIFs, stickers and emoji', 'Stickers', 'namaste');
  await hands.goesTo(`/space/${spaceId}/files`);
  await hands.sees('No files yet');
  await picksPicture('Upload');
  await hands.sees('· 1 file');

  await hands.goesTo('/payments');
  await hands.fillsIn('Your UPI ID', `${account.name}@okbank`);
  await hands.presses('Save');
  await hands.sees('Edit UPI ID');

  await hands.goesTo('/bots/new');
  await hands.fillsIn('Name', 'Weather');
  await hands.fillsIn('Username, ending in “bot”', `${account.username}_bot`);
  await pressesAll('Create bot', 'I’ve saved it');

  await hands.goesTo('/discovery/settings');
  await hands.presses('By email address');
  await hands.sees('People who have your email can find you');

  await hands.goesTo('/backup');
  await pressesAll('Set up backup', 'Continue', "I've saved my recovery key somewhere safe");
  await pressesAll('Turn on backup', 'Got it');

  await hands.goesTo('/devices/receive-transfer');
  await hands.sees('QR code');
  return chat;
}

const waysOf = (hands: Hands) => ({
  async pressesAll(...labels: string[]) {
    for (const label of labels) await hands.presses(label);
  },
  picksPicture: (label: string) => hands.picks(label, 'view.png', 'image/png', PICTURE),
});

/** Everything that a device stores: the content of each entry and file, by name. */
export type Kept = Record<string, string>;

const ANY_ID = /[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/;

interface Eraser extends Hands {
  keeps(): Promise<Kept>;
  hasLine(isThere: boolean): Promise<void>;
  logsOut(): Promise<void>;
}

/** Two accounts use one device. The first is erased offline, then the other one online. */
export async function erasesOneAfterTheOther(
  device: Eraser,
  [asha, chitra, bela]: [Person, Person, Person],
  chitraUses: typeof usesChats,
) {
  const erases = async (hasLine: boolean) => {
    await device.goesTo('/settings');
    await device.presses('Erase this device');
    await device.hasLine(hasLine);
    await device.presses('Erase');
    await device.sees('Welcome back');
  };

  // Skip the backups' store if it is empty, as it can be after erasing the account that created it.
  const kept = async () =>
    Object.fromEntries(
      Object.entries(await device.keeps()).filter(
        ([, content]) => !content.includes('"byUser":{}'),
      ),
    );

  const herChat = await chitraUses(device, chitra, bela);
  await device.goesTo('/settings');
  await device.logsOut();
  await device.sees('Welcome back');
  const before = await kept();

  await usesEveryFeature(device, asha, bela);
  await erases(false);
  await expect.poll(kept).toEqual(before);

  await device.hasLine(true);
  await device.fillsIn('Email', chitra.email);
  await device.fillsIn('Password', chitra.password);
  await device.presses('Sign in');
  await device.sees('New chat');
  await device.goesTo(`/chat/${herChat}`);
  await device.sees('Only for chitra');
  await erases(true);
  const isTrace = (text: string) => ANY_ID.test(text) || /😃|namaste|okbank|chitra/.test(text);
  const traces = async () => Object.entries(await device.keeps()).filter((e) => isTrace(String(e)));
  await expect.poll(traces).toEqual([]);
}
