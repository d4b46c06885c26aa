import type { Device } from '../../../../test/device.ts';
import { type Person, person } from '../../../../test/person.ts';
import { Actor, type Meet } from '../scenarios/cast';

export const meetOnServer: Meet = (names) =>
  Promise.all(names.map(async (name) => actorOf(await person(name))));

/** On their phone, or on another device of theirs. */
export const actorOf = ({ id, username, name, phone }: Person, device: Device = phone): Actor =>
  new Actor(device, { id, username, displayName: name, status: 'online' });
