/*
 * Draws an icon button for the channel header, with a count in its corner. The icon turns brighter
 * while the pointer is over it or while `active` is set.
 */
import { StyleSheet } from 'react-native';
import { usePointerState } from '@/ui/usePointerState';
import { Badge } from '../kit/Badge';
import { Hoverable } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { useS } from '../kit/tokens';

interface HeaderBtnProps {
  icon: IcoName;
  label: string;
  onPress: () => void;
  /**
   * Without it, `aria-expanded` stays undefined, so the button isn't announced as one that expands
   * something.
   */
  active?: boolean;
  badge?: number;
}

export function HeaderBtn({ icon, label, onPress, active, badge }: HeaderBtnProps) {
  const S = useS();
  // Hover is tracked here because it changes the colour of the icon, not a style of the button
  // itself.
  const { isHovered, listeners } = usePointerState();

  return (
    <Hoverable
      aria-label={label}
      aria-expanded={active}
      onPress={onPress}
      {...listeners}
      hitSlop={4}
      hoverStyle={{}}
      style={styles.button}
    >
      <Ico name={icon} color={active || isHovered ? S.text : S.text2} />
      <Badge count={badge} style={styles.badge} />
    </Hoverable>
  );
}

const styles = StyleSheet.create({
  button: {
    width: 32,
    height: 32,
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
  },
  badge: {
    position: 'absolute',
    top: -2,
    right: -3,
    minWidth: 15,
    minHeight: 15,
    paddingHorizontal: 4,
  },
});
