import { create } from 'zustand';

/**
 * The number of screens that wait for history from another device. Nothing may close them until it
 * has arrived.
 */
export const useIncomingStore = create(() => ({ waiting: 0 }));

/** Returns a function that ends the waiting. */
export function expectHistory(): () => void {
  const count = (change: number) =>
    useIncomingStore.setState(({ waiting }) => ({ waiting: waiting + change }));
  count(1);
  return () => count(-1);
}

export const isHistoryComing = (): boolean => useIncomingStore.getState().waiting > 0;

export function whenNoHistoryComes(): Promise<void> {
  if (!isHistoryComing()) return Promise.resolve();
  return new Promise((resolve) => {
    const end = useIncomingStore.subscribe(() => {
      if (isHistoryComing()) return;
      end();
      resolve();
    });
  });
}
