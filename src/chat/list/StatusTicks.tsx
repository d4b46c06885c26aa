/*
 * Turns a message's status into an icon with a matching size and colour.
 */
import type { MessageStatus } from '@/core/storage/messageRecord';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { listTicks } from '../tickColours';

interface Tick {
  icon: IconName;
  size: number;
}

/**
 * The Record type makes a new status a compile error until it has an icon here.
 */
const TICKS: Record<MessageStatus, Tick> = {
  sending: { icon: 'clock', size: 14 },
  failed: { icon: 'info', size: 14 },
  sent: { icon: 'check', size: 15 },
  delivered: { icon: 'checks', size: 15 },
  read: { icon: 'checks', size: 15 },
};

/** How far an own message has come. */
export function StatusTicks({ status }: { status: MessageStatus }) {
  const { c } = useTheme();
  const { icon, size } = TICKS[status];
  // Colours for delivered and read come from listTicks, which is spread last and would win over an
  // earlier entry.
  const colours = { sending: c.faint, sent: c.faint, failed: c.danger, ...listTicks(c) };
  return <Icon name={icon} size={size} color={colours[status]} />;
}
