import { create } from 'zustand';
import type { Dialog, DialogButton } from './dialogs';

export interface WebDialogRequest extends Dialog {
  id: number;
  resolve(pressed: DialogButton | null): void;
}

interface WebDialogState {
  /** Whether a component that shows the queue is mounted. It shows the oldest dialog first. */
  hasHost: boolean;
  queue: WebDialogRequest[];
  push(request: WebDialogRequest): void;
  settle(id: number, pressed: DialogButton | null): void;
}

/** Dialogs that Halu draws itself in browsers. On phones, the queue stays empty. */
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

/** Called by the component that shows the queue, when it is mounted and unmounted. */
export const markWebDialogHost = (hasHost: boolean) => useWebDialog.setState({ hasHost });
