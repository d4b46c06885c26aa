export const TYPING_REPEAT_MS = 3000;
export const TYPING_IDLE_MS = 4000;

/** Sends typing signals to the other people, but not for every key. */
export function typingSignal(tell: (isTyping: boolean) => void) {
  let toldAt = 0;
  let idle: ReturnType<typeof setTimeout> | undefined;

  function stop() {
    clearTimeout(idle);
    if (toldAt > 0) tell(false);
    toldAt = 0;
  }

  return {
    changed(text: string) {
      if (text === '') return stop();
      const now = Date.now();
      if (now - toldAt > TYPING_REPEAT_MS) {
        toldAt = now;
        tell(true);
      }
      clearTimeout(idle);
      idle = setTimeout(stop, TYPING_IDLE_MS);
    },
    stop,
    /**
     * For leaving the chat. Its connection is closed, and the other devices end the signal by
     * themselves.
     */
    forget: () => clearTimeout(idle),
  };
}
