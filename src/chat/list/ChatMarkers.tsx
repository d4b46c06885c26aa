import { useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import type { ChatMark } from './useChatMarks';

/** These icons have no labels, because the label of the row names the marks. */
export function ChatMarkers({ marks }: { marks: ChatMark[] }) {
  const { c } = useTheme();
  return marks.map(({ icon, standsOut }) => (
    <Icon key={icon} name={icon} size={14} color={standsOut ? c.accentText : c.faint} />
  ));
}
