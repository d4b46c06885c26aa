import { create } from 'zustand';
import { canKeepDatabases } from '@/platform/storage/database';
import { becomeOnlyTab, sendOthersAway } from '@/platform/system/singleTab';

interface TabState {
  /** Another tab of the browser runs the app, so this one may only show a page that says so. */
  isOpenElsewhere: boolean;
  /** This browser window can't store files, and so no chats. */
  refusesFiles: boolean;
  goOnHere(): void;
}

export const useTabStore = create<TabState>()(() => ({
  isOpenElsewhere: false,
  refusesFiles: false,
  goOnHere: sendOthersAway,
}));

/**
 * Resolves when no other tab runs the app. Nothing that belongs to an account may start before
 * that. Two tabs with one session store would use a key twice, which reveals both messages.
 */
export const onlyTab: Promise<void> = becomeOnlyTab(() =>
  useTabStore.setState({ isOpenElsewhere: true }),
).then(() => useTabStore.setState({ isOpenElsewhere: false }));

export const filesAreKnown: Promise<void> = canKeepDatabases().then((canKeep) => {
  if (!canKeep) useTabStore.setState({ refusesFiles: true });
});

/**
 * Resolves when it is known whether this tab may run the app. Show no screen before that, because
 * the page that replaces the screen would also replace its address.
 */
export const tabIsKnown: Promise<unknown> = Promise.race([
  onlyTab,
  new Promise((resolve) => useTabStore.subscribe(resolve)),
]);
