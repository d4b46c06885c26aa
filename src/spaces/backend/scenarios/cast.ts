import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import type { Device } from '../../../../test/device.ts';
import type { SpaceChannel } from '../../model/channel';
import type { SpaceMessage } from '../../model/message';
import type { SpaceUser } from '../../model/space';
import { NO_DATA, type SpaceData } from '../../state/spacesState';
import type { OutgoingMessage, SpacesBackend } from '../spacesBackend';

/**
 * Connects the scenarios to a backend: creates new people with these names, who can meet on it.
 * Scenarios check errors, responses and the store of the person who acted, but never events. To see
 * the result for other people, they ask the backend or restart that person's spaces.
 */
export type Meet = (names: string[]) => Promise<Actor[]>;

/** A person with a device of their own. */
export class Actor {
  readonly id: string;
  readonly name: string;
  readonly #device: Device;
  readonly #me: SpaceUser;
  readonly #makeBackend?: () => SpacesBackend;

  /** Without `makeBackend`, the app itself chooses the backend for the account. */
  constructor(device: Device, me: SpaceUser, makeBackend?: () => SpacesBackend) {
    this.id = me.id;
    this.name = me.displayName;
    this.#device = device;
    this.#me = me;
    this.#makeBackend = makeBackend;
  }

  get store() {
    return this.#device.app.useSpacesStore.getState();
  }

  get does(): SpacesBackend {
    if (!this.store.backend) throw new Error(`${this.name} has not started.`);
    return this.store.backend;
  }

  /** Restarts the person's spaces, which loads everything again. */
  async starts() {
    this.store.teardown();
    await this.store.init(this.#me, this.#makeBackend);
  }

  says(channelId: string, content: string, more?: Partial<OutgoingMessage>): Promise<SpaceMessage> {
    return this.does.sendMessage({ channelId, content, nonce: randomUUID(), ...more });
  }

  /** The texts of people's messages in a channel, as the backend returns them. */
  async reads(channelId: string): Promise<string[]> {
    const messages = await orNothing(this.does.fetchMessages(channelId, null));
    return messages
      .filter(({ kind }) => kind === 'default' || kind === 'reply')
      .map(({ content }) => content);
  }

  /** Waits for a value in the data that the person's own store has of a space. */
  sees<Value>(spaceId: string, pick: (data: SpaceData) => Value) {
    return expect.poll(() => pick(this.store.data[spaceId] ?? NO_DATA));
  }

  seesChannel({ id, spaceId }: Pick<SpaceChannel, 'id' | 'spaceId'>) {
    return this.sees(spaceId, ({ channels }) => channels.find((channel) => channel.id === id));
  }

  /** Waits for a message in the person's store. They must have loaded its channel. */
  seesMessage({ id, channelId }: SpaceMessage) {
    return expect.poll(() => this.store.messages[channelId]?.items.find((item) => item.id === id));
  }
}

/** Returns an empty list if a read is refused, because a backend may do either. */
export const orNothing = <Item>(read: Promise<Item[]>): Promise<Item[]> => read.catch(() => []);

/** Makes the attempts one after another, and expects each to fail with exactly its sentence. */
export async function expectRefusals(cases: [attempt: () => Promise<unknown>, sentence: string][]) {
  for (const [attempt, sentence] of cases) {
    const answer = await attempt().then(
      () => 'allowed',
      (error: Error) => error.message,
    );
    expect.soft(answer, String(attempt)).toBe(sentence);
  }
}

export const ENDLESS = { maxUses: 0, maxAgeSec: 0 };
export const inAnHour = (): string => new Date(Date.now() + 3600_000).toISOString();

/** Creates a space from the template for communities, with three members and a stranger outside. */
export async function community(meet: Meet) {
  const everybody = await meet(['Asha', 'Bela', 'Chand', 'Dev']);
  const [owner, mod, member, stranger] = everybody as [Actor, Actor, Actor, Actor];
  await Promise.all(everybody.map((actor) => actor.starts()));
  const space = await spaceOf(owner, 'community');
  const { code } = await owner.does.createInvite(space.spaceId, ENDLESS);
  for (const newcomer of [mod, member]) await newcomer.does.acceptInvite(code);
  await owner.does.setMemberRoles(space.spaceId, mod.id, [space.role('Moderator').id]);
  await Promise.all([owner, mod, member].map((actor) => actor.starts()));
  return { owner, mod, member, stranger, code, ...space, general: space.channel('general').id };
}

/** Creates a space. `channel` and `role` find its first channels and roles by name. */
export async function spaceOf(owner: Actor, templateId: string) {
  const name = `Club ${randomUUID().slice(0, 8)}`;
  const { id: spaceId } = await owner.does.createSpace({ name, mode: 'community', templateId });
  const { channels, roles } = await owner.does.getSnapshot(spaceId);
  await owner.sees(spaceId, ({ loaded }) => loaded).toBe(true);
  return { spaceId, name, channel: finder(channels), role: finder(roles) };
}

const finder =
  <Item extends { name: string }>(items: Item[]) =>
  (name: string): Item => {
    const item = items.find((other) => other.name === name);
    if (!item) throw new Error(`The space has no "${name}".`);
    return item;
  };
