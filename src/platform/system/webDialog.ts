import { create } from 'zustand';
import type { Dialog, DialogButton } from './dialogs';

export interface WebDialogRequest extends Dialog {
  id: number;
  resolve(pressed: DialogButton | null): void;
}

interface WebDialogState {
  /** Whether a component draws the queue, oldest first. */
  hasHost: boolean;
  queue: WebDialogRequest[];
  push(request: WebDialogRequest): void;
  settle(id: number, pressed: DialogButton | null): void;
}

/** A browser lets the app draw its dialogs itself. On the phone the queue stays empty. */
export const useWebDialog = create<WebDialogState>()((set, get) => ({
  hasHost: false,
  queue: [],
  push: (request) => set(({ queue }) => ({ queue: [...queue, request] })),
  settle(id, pressed) {
    const request = get().queue.find((waiting) => waiting.id === id);
    set(({ queue }) => ({ queue: queue.filter((waiting) => waiting.id !== id) }));
    request?.resolve(pressed);
  },
}));

/** For the component that draws the queue, when it comes and when it goes. */
export const markWebDialogHost = (hasHost: boolean) => useWebDialog.setState({ hasHost });
