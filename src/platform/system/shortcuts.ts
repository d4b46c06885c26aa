import { type Action, addListener, initial, setItems } from 'expo-quick-actions';

/** An entry of the menu that a long press on the app's icon opens. */
export interface Shortcut {
  id: string;
  title: string;
  /** Name of a picture in the app's package. */
  icon: string;
  params: { href: string };
}

export const hasShortcuts: boolean = true;

/** In place of all that there were. */
export const setShortcuts = (shortcuts: Shortcut[]): Promise<void> => setItems(shortcuts);

let first = initial;

/** Told of each shortcut by which the person opens the app, also the one that started it. */
export function onShortcut(open: (href: unknown) => void): () => void {
  const tell = ({ params }: Action) => open(params?.href);
  if (first) tell(first);
  first = undefined;
  const subscription = addListener(tell);
  return () => subscription.remove();
}
