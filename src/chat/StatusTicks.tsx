/*
 * Turns a message status into an icon and its colour, and draws nothing for a status it does not
 * know. Delivered and read share one icon, so only the colour can tell them apart.
 */
import { onOwnBubble } from '@/theme/onOwnBubble';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { bubbleTicks, listTicks } from './tickColours';

const TICKS = new Map<string, { icon: IconName; size: number }>([
  ['sending', { icon: 'clock', size: 13 }],
  ['sent', { icon: 'check', size: 14 }],
  ['delivered', { icon: 'checks', size: 15 }],
  ['read', { icon: 'checks', size: 15 }],
  ['failed', { icon: 'info', size: 14 }],
]);

/** The delivery status of an own message, as an icon. */
export function StatusTicks({ status, onBubble }: { status: string; onBubble?: boolean }) {
  const { c } = useTheme();
  const tick = TICKS.get(status);
  if (!tick) return null;
  // `failed` follows the spread, so it wins over an entry of the same name. A status without a
  // colour gets `plain`.
  const colours: Record<string, string> = onBubble
    ? { ...bubbleTicks(c), failed: onOwnBubble(c, c.danger) }
    : { ...listTicks(c), failed: c.danger };
  const plain = onBubble ? c.mineMeta : c.faint;
  return <Icon name={tick.icon} size={tick.size} color={colours[status] ?? plain} />;
}
