/*
 * Draws one emoji as a square button that lights up while it is pressed or hovered.
 */
import { type GestureResponderEvent, Pressable, Text } from 'react-native';
import { cellKeys } from '@/media/pickers/gridKeys';
import { spacesStyles } from '../../kit/tokens';

interface EmojiCellProps {
  emoji: string;
  size: number;
  /**
   * Gets the press event too, from which `EmojiTab` reads the Shift key.
   */
  onPress: (event: GestureResponderEvent) => void;
}

/** Uses a plain `Pressable` instead of `Hoverable`, because the picker shows hundreds of cells. */
export function EmojiCell({ emoji, size, onPress }: EmojiCellProps) {
  const styles = useStyles();
  // `hovered` exists just on the web, so it is looked up before use. Font scaling is off because
  // the cell has a fixed size that a larger system font would overflow.
  return (
    <Pressable
      role="button"
      aria-label={emoji}
      {...cellKeys}
      onPress={onPress}
      style={(state) => [
        styles.cell,
        { width: size, height: size },
        (state.pressed || ('hovered' in state && state.hovered === true)) && styles.lit,
      ]}
    >
      <Text allowFontScaling={false} style={styles.emoji}>
        {emoji}
      </Text>
    </Pressable>
  );
}

/**
 * The negative offset draws the focus outline inside the cell, where neighbouring cells don't
 * cover it.
 */
const useStyles = spacesStyles((S) => ({
  cell: {
    borderRadius: 8,
    alignItems: 'center',
    justifyContent: 'center',
    outlineColor: S.accentLight,
    outlineOffset: -2,
  },
  lit: { backgroundColor: S.borderLight },
  emoji: { color: S.text, fontSize: 26, lineHeight: 34 },
}));
