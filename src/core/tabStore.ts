import { create } from 'zustand';
import { canKeepDatabases } from '@/platform/storage/database';
import { becomeOnlyTab, sendOthersAway } from '@/platform/system/singleTab';

interface TabState {
  /** Another tab of the browser runs the app: nothing but a page that says so may be shown. */
  isOpenElsewhere: boolean;
  /** The window keeps no files, so it could keep no chats. */
  refusesFiles: boolean;
  goOnHere(): void;
}

export const useTabStore = create<TabState>()(() => ({
  isOpenElsewhere: false,
  refusesFiles: false,
  goOnHere: sendOthersAway,
}));

/**
 * Nothing that belongs to an account may start before: two tabs on one session store would use a
 * key twice, which gives away both messages.
 */
export const onlyTab: Promise<void> = becomeOnlyTab(() =>
  useTabStore.setState({ isOpenElsewhere: true }),
).then(() => useTabStore.setState({ isOpenElsewhere: false }));

export const filesAreKnown: Promise<void> = canKeepDatabases().then((canKeep) => {
  if (!canKeep) useTabStore.setState({ refusesFiles: true });
});

/** Screens wait for it: once drawn, they would lose their address to the page that takes their place. */
export const tabIsKnown: Promise<unknown> = Promise.race([
  onlyTab,
  new Promise((resolve) => useTabStore.subscribe(resolve)),
]);
