import { create } from 'zustand';

/** How many screens wait for history from another device. Nothing may take them away meanwhile. */
export const useIncomingStore = create(() => ({ waiting: 0 }));

/** Gives the function that ends it. */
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
