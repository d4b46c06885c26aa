import { expect } from 'vitest';
import type { Device } from '../../../../test/device.ts';
import { type Person, person } from '../../../../test/person.ts';
import type { SpaceMode } from '../../model/space';
import { Actor, ENDLESS, type Meet } from '../scenarios/cast';

export const meetOnServer: Meet = (names) =>
  Promise.all(names.map(async (name) => actorOf(await person(name))));

/** A person as an actor in the scenarios, on their phone or another of their devices. */
export const actorOf = ({ id, username, name, phone }: Person, device: Device = phone): Actor =>
  new Actor(device, { id, username, displayName: name, status: 'online' });

/** Starts spaces on a device of the person. */
export async function started(somebody: Person, device = somebody.phone): Promise<Actor> {
  await device.app.loadPrivacySettings();
  const actor = actorOf(somebody, device);
  await actor.starts();
  return actor;
}

/** Creates a space, lets the members join, and waits until everybody has loaded it. */
export async function spaceWith(mode: SpaceMode, owner: Actor, ...members: Actor[]) {
  const { id: spaceId, systemChannelId } = await owner.does.createSpace({
    name: 'Club',
    mode,
    templateId: 'blank',
  });
  const { code } = await owner.does.createInvite(spaceId, ENDLESS);
  for (const member of members) await member.does.acceptInvite(code);
  for (const actor of [owner, ...members])
    await actor
      .sees(spaceId, ({ loaded, members }) => loaded && members.length)
      .toBe(members.length + 1);
  return { spaceId, code, general: systemChannelId ?? '' };
}

/** Waits for the texts that people have written in an opened channel. */
export const seesTexts = (actor: Actor, channelId: string) =>
  expect.poll(() =>
    actor.store.messages[channelId]?.items
      .filter(({ kind }) => kind === 'default')
      .map(({ content }) => content),
  );
