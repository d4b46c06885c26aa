import type { StoreApi } from 'zustand';
import { keyValueStore } from '@/platform/storage/keyValueStore';

type Store<State> = StoreApi<State> & {
  persist?: { hasHydrated(): boolean; rehydrate(): unknown };
};

let owner: string | null = null;
const loaders = new Set<() => Promise<void>>();

/**
 * These fields of a store say something about a person. They are kept on the device for each account,
 * and read as their defaults to everybody else. Gives a function that waits until they are read.
 */
export function keepPerAccount<State extends object>(
  store: Store<State>,
  name: string,
  fields: (keyof State)[],
): () => Promise<void> {
  const pick = (state: Partial<State>) =>
    Object.fromEntries(fields.map((field) => [field, state[field]])) as Partial<State>;
  /** Null while what the store holds is nobody's. */
  let key: string | null = null;
  let loading = Promise.resolve();

  async function load() {
    key = null;
    const userId = owner;
    // Any change before would store the defaults of its other fields.
    if (store.persist && !store.persist.hasHydrated()) await store.persist.rehydrate();
    const stored = userId ? await read(`${name}.${userId}`) : {};
    if (owner !== userId) return;
    store.setState(pick({ ...store.getInitialState(), ...stored }));
    key = userId && `${name}.${userId}`;
  }

  store.subscribe((state, before) => {
    if (!key || fields.every((field) => state[field] === before[field])) return;
    keyValueStore.setItem(key, JSON.stringify(pick(state))).catch(() => {}); // It holds for this run.
  });
  const reload = () => (loading = load());
  loaders.add(reload);
  // Its code has come after the account.
  if (owner) void reload();
  return () => loading;
}

/** Null: nobody is signed in. */
export async function showPersonalState(userId: string | null): Promise<void> {
  if (owner === userId) return;
  owner = userId;
  await Promise.all([...loaders].map((load) => load()));
}

async function read(key: string): Promise<object> {
  try {
    return Object(JSON.parse((await keyValueStore.getItem(key)) ?? '{}'));
  } catch {
    return {}; // What is damaged counts as nothing.
  }
}
