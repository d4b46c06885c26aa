/*
 * Maps the delivery status of a message to an icon and its colour.
 */
import { onOwnBubble } from '@/theme/onOwnBubble';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { bubbleTicks } from '../tickColours';

interface Tick {
  icon: IconName;
  size: number;
}

const TICKS = new Map<string, Tick>([
  ['sending', { icon: 'clock', size: 13 }],
  ['sent', { icon: 'check', size: 14 }],
  ['delivered', { icon: 'checks', size: 15 }],
  ['read', { icon: 'checks', size: 15 }],
  ['failed', { icon: 'info', size: 14 }],
]);

/** How far an own message has come. */
export function StatusTicks({ status }: { status: string }) {
  const { c } = useTheme();
  const tick = TICKS.get(status);
  // A status that is not in the table draws nothing.
  if (!tick) return null;
  // Failed gets a danger colour that onOwnBubble adapts. A status without a colour of its own
  // falls back to the colour of the time.
  const colours: Record<string, string> = { ...bubbleTicks(c), failed: onOwnBubble(c, c.danger) };
  return <Icon name={tick.icon} size={tick.size} color={colours[status] ?? c.mineMeta} />;
}
