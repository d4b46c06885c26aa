import { createContext, use } from 'react';
import { rgba } from '@/theme/colours';
import { onOwnBubble } from '@/theme/onOwnBubble';
import { useTheme } from '@/theme/ThemeProvider';

/** What the parts of a card need from the bubble around the card. */
export const CardContext = createContext<{ isOwn: boolean; onLongPress?: () => void }>({
  isOwn: false,
});

/** Returns colours that are readable on the card's bubble. */
export function useInk() {
  const { c } = useTheme();
  const { isOwn } = use(CardContext);
  const { text, muted, accentText: accent, success, danger } = c;
  if (!isOwn) return { text, muted, accent, success, danger, line: c.line2, chip: c.tint2 };
  return {
    text: c.onMine,
    muted: c.mineMeta,
    accent: onOwnBubble(c, c.accent),
    success: onOwnBubble(c, success),
    danger: onOwnBubble(c, danger),
    line: rgba(c.onMine, 0.24),
    chip: rgba(c.onMine, 0.12),
  };
}
