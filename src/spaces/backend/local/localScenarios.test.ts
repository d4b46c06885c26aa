/*
 * Runs the common scenarios against the local backend, with an own device and Actor for each name.
 * All actors work on one database in memory, so what one of them changes is there for the others
 * at once.
 */
import { randomUUID } from 'node:crypto';
import { Device } from '../../../../test/device.ts';
import { allScenarios } from '../scenarios/allScenarios';
import { Actor } from '../scenarios/cast';
import { emptyDb, type LocalSpacesDb } from './localDb';

// Normally, a device's database has one person. Here several people share it, and nobody is
// simulated.
allScenarios(async (names) => {
  const shared = emptyDb('');
  return names.map((displayName) => {
    const device = new Device();
    const me = {
      id: randomUUID(),
      username: displayName.toLowerCase(),
      displayName,
      status: 'online',
    } as const;
    const db = viewOf(shared, { meId: me.id, readStates: {}, notif: [] });
    const setting = { load: async () => db, save() {} };
    return new Actor(device, me, () => device.app.createLocalSpacesBackend(setting));
  });
});

/**
 * Writes need the same routing as reads: otherwise a new notif array would land in the shared
 * database, where this person's reads don't look.
 */
const viewOf = (shared: LocalSpacesDb, own: Partial<LocalSpacesDb>) =>
  new Proxy(shared, {
    get: (_, key) => Reflect.get(key in own ? own : shared, key),
    set: (_, key, value) => Reflect.set(key in own ? own : shared, key, value),
  });
