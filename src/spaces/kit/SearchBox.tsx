/*
 * A text input with a magnifying glass drawn over its left end.
 */
import { type StyleProp, TextInput, type TextInputProps, View, type ViewStyle } from 'react-native';
import { Ico } from './Ico';
import { spacesStyles, useS } from './tokens';

interface SearchBoxProps extends Omit<TextInputProps, 'style'> {
  /**
   * Required here, though optional in `TextInputProps`, because it is also the accessible name of
   * a box that has no label.
   */
  placeholder: string;
  style?: StyleProp<ViewStyle>;
}

export function SearchBox({ style, ...input }: SearchBoxProps) {
  const S = useS();
  const styles = useStyles();

  return (
    <View style={[styles.box, style]}>
      <TextInput
        aria-label={input.placeholder}
        placeholderTextColor={S.text3}
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        {...input}
        style={styles.input}
      />
      <Ico name="search" size={16} color={S.text3} style={styles.icon} />
    </View>
  );
}

/**
 * The icon starts at 10 and is 16 wide, so it ends at 26, and the left padding of 34 leaves a gap
 * of 8. Without `pointerEvents: 'none'` the icon would catch presses meant for the input.
 */
const useStyles = spacesStyles((S) => ({
  box: { justifyContent: 'center' },
  input: {
    minHeight: 38,
    paddingLeft: 34,
    paddingRight: 10,
    paddingVertical: 6,
    borderRadius: 6,
    backgroundColor: S.bg0,
    color: S.text,
    fontSize: 14,
    outlineColor: S.accentLight,
    outlineOffset: -1,
  },
  icon: { position: 'absolute', left: 10, pointerEvents: 'none' },
}));
