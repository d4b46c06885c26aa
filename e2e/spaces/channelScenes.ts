import { Actor, ENDLESS } from '@/spaces/backend/scenarios/cast';
import type { SpaceMode } from '@/spaces/model/space';
import { type Person, person } from '../../test/person.ts';
import { phone, type Visitor, visitor } from '../visitor.ts';

/** Creates a space that Asha owns and Bela has joined. Neither has a browser yet. */
export async function spaceOfTwo(mode: SpaceMode) {
  const [asha, bela] = await Promise.all([member('Asha'), member('Bela')]);
  const { id: spaceId } = await asha.does.createSpace({
    name: 'Valley',
    mode,
    templateId: 'community',
  });
  await bela.does.acceptInvite((await asha.does.createInvite(spaceId, ENDLESS)).code);
  const { id: channelId } = await asha.does.createChannel({ spaceId, type: 'text', name: 'walks' });
  await bela.sees(spaceId, ({ channels }) => channels.map(({ id }) => id)).toContain(channelId);
  return { asha, bela, spaceId, channelId, address: `/space/${spaceId}/${channelId}` };
}

export async function member(name: string) {
  const account = await person(name);
  const { id, username, phone } = account;
  // Spaces show nobody as online until the privacy settings are loaded.
  await phone.app.loadPrivacySettings();
  const actor = new Actor(phone, { id, username, displayName: name, status: 'online' });
  await actor.starts();
  return Object.assign(actor, { account });
}

/** Signs the same person in to a browser. */
export async function signedIn({ account }: { account: Person }, screen = phone): Promise<Visitor> {
  const browser = await visitor(account.name, screen);
  await browser.signsIn(account);
  await browser.sees('No chats yet');
  return browser;
}
