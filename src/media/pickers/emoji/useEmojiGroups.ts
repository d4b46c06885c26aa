/*
 * Gives a picker the emoji groups in the person's language, or a readable failure.
 */
import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { useTheme } from '@/theme/ThemeProvider';
import { type EmojiGroup, loadEmojiGroups } from './emojiGroups';

/** Loads the emoji tables when a picker needs them. */
export function useEmojiGroups() {
  const { language } = useTheme();
  const [groups, setGroups] = useState<EmojiGroup[]>([]);
  const [failure, setFailure] = useState<string>();

  // Runs again when the language changes; until the tables arrive, groups keeps its previous
  // value, at first an empty list.
  useEffect(() => {
    loadEmojiGroups(language).then(setGroups, (error) => setFailure(friendlyError(error)));
  }, [language]);

  return { groups, failure };
}
