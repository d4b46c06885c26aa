import type * as phone from './appState';

export const isInForeground: typeof phone.isInForeground = () => thisDevice.foreground.isOn;
export const onForegroundChange: typeof phone.onForegroundChange = (listener) => {
  const { listeners } = thisDevice.foreground;
  listeners.add(listener);
  return () => listeners.delete(listener);
};
