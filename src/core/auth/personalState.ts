import type { StoreApi } from 'zustand';
import { keyValueStore } from '@/platform/storage/keyValueStore';

type Store<State> = StoreApi<State> & {
  persist?: { hasHydrated(): boolean; rehydrate(): unknown };
};

let owner: string | null = null;
const loaders = new Set<() => Promise<void>>();

/**
 * Keeps personal fields of a store on the device, for each account on its own. Without stored
 * values, or when nobody is signed in, the fields have their defaults. Returns a function that
 * waits until the fields are loaded.
 */
export function keepPerAccount<State extends object>(
  store: Store<State>,
  name: string,
  fields: (keyof State)[],
): () => Promise<void> {
  const pick = (state: Partial<State>) =>
    Object.fromEntries(fields.map((field) => [field, state[field]])) as Partial<State>;
  /** Null while the store's values belong to no account. */
  let key: string | null = null;
  let loading = Promise.resolve();

  async function load() {
    key = null;
    const userId = owner;
    // Load the store's own data first. Otherwise, this change would store the defaults of its other
    // fields.
    if (store.persist && !store.persist.hasHydrated()) await store.persist.rehydrate();
    const stored = userId ? await read(`${name}.${userId}`) : {};
    if (owner !== userId) return;
    store.setState(pick({ ...store.getInitialState(), ...stored }));
    key = userId && `${name}.${userId}`;
  }

  store.subscribe((state, before) => {
    if (!key || fields.every((field) => state[field] === before[field])) return;
    keyValueStore.setItem(key, JSON.stringify(pick(state))).catch(() => {}); // Still in memory.
  });
  const reload = () => (loading = load());
  loaders.add(reload);
  // This code was loaded after the account has signed in.
  if (owner) void reload();
  return () => loading;
}

/**
 * Loads the personal fields of this account into all stores. Null means that nobody is signed in.
 */
export async function showPersonalState(userId: string | null): Promise<void> {
  if (owner === userId) return;
  owner = userId;
  await Promise.all([...loaders].map((load) => load()));
}

async function read(key: string): Promise<object> {
  try {
    return Object(JSON.parse((await keyValueStore.getItem(key)) ?? '{}'));
  } catch {
    return {}; // Damaged data counts as missing.
  }
}
