import type { StoreApi } from 'zustand';
import { onSignedOut } from './auth/signOutSteps';

export type Write<State> = (change: (state: State) => Partial<State>) => void;

/**
 * For a store of what the backend has told one account; it is emptied at sign-out. An action calls
 * the function that this gives before it waits, and writes with the result. That does nothing once
 * the account has gone, or once a later action has named the same `subject`.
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
