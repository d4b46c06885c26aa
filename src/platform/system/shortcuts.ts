import { type Action, addListener, initial, setItems } from 'expo-quick-actions';

/** An entry of the menu that opens after a long press on the app's icon. */
export interface Shortcut {
  id: string;
  title: string;
  /** The name of an image in the app's package. */
  icon: string;
  params: { href: string };
}

export const hasShortcuts: boolean = true;

/** Replaces all existing shortcuts. */
export const setShortcuts = (shortcuts: Shortcut[]): Promise<void> => setItems(shortcuts);

let first = initial;

/**
 * Calls `open` for each shortcut that the person uses, including the one that started the app.
 * Returns a function that unsubscribes.
 */
export function onShortcut(open: (href: unknown) => void): () => void {
  const tell = ({ params }: Action) => open(params?.href);
  if (first) tell(first);
  first = undefined;
  const subscription = addListener(tell);
  return () => subscription.remove();
}
