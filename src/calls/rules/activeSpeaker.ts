/** Loudness from 0 to 1, by device id. This device is "local". */
export type Levels = Record<string, number>;

export interface Speaker {
  key: string | null;
  heardAt: number;
}

export const SPEAKING_THRESHOLD = 0.04;
export const NO_SPEAKER: Speaker = { key: null, heardAt: 0 };
const HOLD_MS = 1500;
const SWITCH_FACTOR = 1.5;

/**
 * Returns the active speaker. The current one stays during short pauses, and until somebody else is
 * much louder for a while.
 */
export function pickActiveSpeaker(levels: Levels, current: Speaker, now: number): Speaker {
  let loudest: string | null = null;
  let best = SPEAKING_THRESHOLD;
  for (const [key, level] of Object.entries(levels))
    if (level >= best) [loudest, best] = [key, level];

  if (current.key === null) return loudest ? { key: loudest, heardAt: now } : current;
  const own = levels[current.key] ?? 0;
  if (own >= SPEAKING_THRESHOLD && best < own * SWITCH_FACTOR)
    return { key: current.key, heardAt: now };
  if (now - current.heardAt < HOLD_MS) return current;
  return { key: loudest, heardAt: loudest ? now : current.heardAt };
}

export const speakingIn = (levels: Levels): string[] =>
  Object.keys(levels).filter((key) => (levels[key] ?? 0) >= SPEAKING_THRESHOLD);
