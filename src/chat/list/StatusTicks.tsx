import type { MessageStatus } from '@/core/storage/messageRecord';
import type { ThemePalette } from '@/theme/palettes';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from '@/ui/icons/Icon';

interface Tick {
  icon: IconName;
  size: number;
  colour: keyof Pick<ThemePalette, 'faint' | 'danger' | 'success'>;
}

const TICKS: Record<MessageStatus, Tick> = {
  sending: { icon: 'clock', size: 14, colour: 'faint' },
  failed: { icon: 'info', size: 14, colour: 'danger' },
  sent: { icon: 'check', size: 15, colour: 'faint' },
  delivered: { icon: 'checks', size: 15, colour: 'faint' },
  read: { icon: 'checks', size: 15, colour: 'success' },
};

/** How far an own message has come. */
export function StatusTicks({ status }: { status: MessageStatus }) {
  const { c } = useTheme();
  const { icon, size, colour } = TICKS[status];
  return <Icon name={icon} size={size} color={c[colour]} />;
}
