import { Actor, ENDLESS } from '@/spaces/backend/scenarios/cast';
import type { SpaceMode } from '@/spaces/model/space';
import { type Person, person } from '../../test/person.ts';
import { phone, type Visitor, visitor } from '../visitor.ts';

/** A new space of Asha's, which Bela has joined. Both are there without a browser so far. */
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
  // Until then, spaces show nobody as online.
  await phone.app.loadPrivacySettings();
  const actor = new Actor(phone, { id, username, displayName: name, status: 'online' });
  await actor.starts();
  return Object.assign(actor, { account });
}

/** The same person in a browser. */
export async function signedIn({ account }: { account: Person }, screen = phone): Promise<Visitor> {
  const browser = await visitor(account.name, screen);
  await browser.signsIn(account);
  await browser.sees('No chats yet');
  return browser;
}
