/*
 * Puts together a complete backend that runs on the device: the groups of operations all work on
 * one LocalSpaces, which holds the database, the listeners and the delayed save. Call init first,
 * because it replaces the empty database with the loaded one. The optional simulation hears about
 * sent messages, raised hands and started stages through callbacks. These read the variable when
 * they are called, so they do nothing before init or without a simulation.
 */
import { shownStatus } from '../../model/space';
import type { SpacesBackend } from '../spacesBackend';
import { channelOperations } from './channelOperations';
import { seed } from './demo/seed';
import { type Simulation, startSimulation } from './demo/simulation';
import { inviteOperations } from './inviteOperations';
import { type LocalSpacesDb, loadDb, saveDb } from './localDb';
import { LocalSpaces } from './localSpaces';
import { messageOperations } from './messageOperations';
import { moderationOperations } from './moderationOperations';
import { readingOperations } from './readingOperations';
import { roleOperations } from './roleOperations';
import { spaceOperations } from './spaceOperations';
import { voiceOperations } from './voiceOperations';

/** Loads and saves the database, and simulates the other people in it. */
export interface LocalSetting {
  /**
   * Has to give a database, since init uses the result without a null check.
   */
  load(userId: string): Promise<LocalSpacesDb>;
  save(db: LocalSpacesDb): void;
  simulate?(local: LocalSpaces): Simulation;
}

const DEMO: LocalSetting = {
  // A seed is made when nothing is saved, when the saved text can't be parsed or when it belongs
  // to another person.
  load: async (userId) => (await loadDb(userId)) ?? seed(userId),
  save: saveDb,
  simulate: startSimulation,
};

/** Spaces without a server, with the same rules as on the server. */
export function createLocalSpacesBackend({ load, save, simulate } = DEMO): SpacesBackend {
  const local = new LocalSpaces(save);
  let others: Simulation | undefined;
  let isDisposed = false;

  return {
    kind: 'local',

    async init(me) {
      const db = await load(me.id);
      // The backend can be disposed while the database loads. Going on would start a simulation
      // and a save timer that nobody stops.
      if (isDisposed) return;
      local.db = db;
      db.users[me.id] = { ...db.users[me.id], ...me, status: 'online' };
      // The app may have been closed while the person was in a voice channel.
      db.voice = db.voice.filter(({ userId }) => userId !== me.id);
      // Save a new seed, because addresses and the last open channels refer to its random ids.
      local.persist();
      others = simulate?.(local);
    },

    dispose() {
      isDisposed = true;
      others?.stop();
      local.listeners.clear();
      // Saves a change that still waits for the timer, and does nothing if none waits.
      local.flush();
    },

    subscribe: (listener) => local.listeners.subscribe(listener),

    setPresence(status, activity) {
      const user = { id: local.me, status: shownStatus(status), activity };
      if (local.me) local.listeners.emit({ type: 'user.upsert', users: [user] });
    },

    setMyName(displayName) {
      const user = local.db.users[local.me];
      if (user) local.db.users[local.me] = { ...user, displayName };
      local.persist();
    },

    watchSpace() {},
    watchChannel() {},
    sendTyping() {},

    ...spaceOperations(local),
    ...channelOperations(local),
    ...roleOperations(local),
    ...messageOperations(local, (message) => others?.answer(message)),
    ...readingOperations(local),
    ...inviteOperations(local),
    ...moderationOperations(local),
    ...voiceOperations(local, {
      onHandRaised: (channelId) => others?.grantHand(channelId),
      onStageStarted: (channel) => others?.gatherAudience(channel),
    }),
  };
}
