import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import { useTheme } from '@/theme/ThemeProvider';
import { type EmojiGroup, loadEmojiGroups } from './emojiGroups';

/** Their tables are loaded only now. */
export function useEmojiGroups() {
  const { language } = useTheme();
  const [groups, setGroups] = useState<EmojiGroup[]>([]);
  const [failure, setFailure] = useState<string>();

  useEffect(() => {
    loadEmojiGroups(language).then(setGroups, (error) => setFailure(friendlyError(error)));
  }, [language]);

  return { groups, failure };
}
