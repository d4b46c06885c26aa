import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import type { Device } from '../../../../test/device.ts';
import type { SpaceChannel } from '../../model/channel';
import type { SpaceMessage } from '../../model/message';
import type { SpaceUser } from '../../model/space';
import { NO_DATA, type SpaceData } from '../../state/spacesState';
import type { OutgoingMessage, SpacesBackend } from '../spacesBackend';

/**
 * All that a backend brings to the scenarios: gives new people of these names, who can meet on it.
 * Scenarios look at refusals, answers and the store of whoever acted, never at events; anybody else
 * asks the backend, or starts anew, to learn what has happened.
 */
export type Meet = (names: string[]) => Promise<Actor[]>;

/** Somebody with the spaces of their own device. */
export class Actor {
  readonly id: string;
  readonly name: string;
  readonly #device: Device;
  readonly #me: SpaceUser;
  readonly #makeBackend?: () => SpacesBackend;

  /** Without `makeBackend`, the app chooses as it does for their account. */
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

  /** Loads everything anew. */
  async starts() {
    this.store.teardown();
    await this.store.init(this.#me, this.#makeBackend);
  }

  says(channelId: string, content: string, more?: Partial<OutgoingMessage>): Promise<SpaceMessage> {
    return this.does.sendMessage({ channelId, content, nonce: randomUUID(), ...more });
  }

  /** The texts that people have written there, as the backend gives them. */
  async reads(channelId: string): Promise<string[]> {
    const messages = await orNothing(this.does.fetchMessages(channelId, null));
    return messages
      .filter(({ kind }) => kind === 'default' || kind === 'reply')
      .map(({ content }) => content);
  }

  /** Waits for what the own store makes of a space. */
  sees<Value>(spaceId: string, pick: (data: SpaceData) => Value) {
    return expect.poll(() => pick(this.store.data[spaceId] ?? NO_DATA));
  }

  seesChannel({ id, spaceId }: Pick<SpaceChannel, 'id' | 'spaceId'>) {
    return this.sees(spaceId, ({ channels }) => channels.find((channel) => channel.id === id));
  }

  /** In a channel that they have loaded. */
  seesMessage({ id, channelId }: SpaceMessage) {
    return expect.poll(() => this.store.messages[channelId]?.items.find((item) => item.id === id));
  }
}

/** A backend may refuse a read or answer it with nothing. */
export const orNothing = <Item>(read: Promise<Item[]>): Promise<Item[]> => read.catch(() => []);

/** One after another, each with exactly its sentence. */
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

/** A space from the template for communities, with three people in it and one outside. */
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

/** Gives the way to its channels and roles, as they are at first, by their names. */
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
