import { useEffect } from 'react';
import { type BotInfo, botRepository, useKnownBots } from './botRepository';

/** Returns null for a person, and until the bot is loaded. */
export function useBotInfo(userId: string | undefined): BotInfo | null {
  const known = useKnownBots((all) => (userId ? all[userId] : undefined));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a bot that was changed is asked for again
  useEffect(() => {
    if (userId) void botRepository.getByUserId(userId);
  }, [userId, known]);
  return known?.bot ?? null;
}
