import type { StoreApi } from 'zustand';
import { onSignedOut } from './auth/signOutSteps';

export type Write<State> = (change: (state: State) => Partial<State>) => void;

/**
 * For a store with data that the backend has returned for one account. The store is emptied at
 * sign-out. An action calls the returned function before it waits, and writes with the result. That
 * does nothing after a sign-out, or after a later action has started with the same `subject`.
 */
export function storeWriter<State>(store: StoreApi<State>): (subject?: string) => Write<State> {
  let turns = new Map<string | undefined, object>();
  onSignedOut(() => {
    turns = new Map();
    store.setState(store.getInitialState(), true);
  });

  return (subject) => {
    const [ofAccount, turn] = [turns, {}];
    turns.set(subject, turn);
    return (change) => {
      if (turns === ofAccount && (!subject || turns.get(subject) === turn)) store.setState(change);
    };
  };
}
