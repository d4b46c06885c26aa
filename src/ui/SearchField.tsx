/*
 * Shows a text field with a search icon and, while there is text, a button to clear it. The text
 * belongs to the caller: typing calls `onChangeText`, and the field shows the change only when the
 * new `value` comes back. The only state kept here is the focus, which colours the border of the
 * whole field.
 */
import { type ComponentRef, type Ref, useState } from 'react';
import { type StyleProp, TextInput, View, type ViewStyle } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from './icons/Icon';
import { Pressy } from './Pressy';

interface SearchFieldProps {
  value: string;
  onChangeText: (text: string) => void;
  /**
   * Also the field's name for screen readers, so without it the field has none.
   */
  placeholder?: string;
  autoFocus?: boolean;
  /** Called by the clear button, instead of emptying the text. */
  onClear?: () => void;
  style?: StyleProp<ViewStyle>;
  inputRef?: Ref<ComponentRef<typeof TextInput>>;
}

/**
 * Without `onClear`, the clear button calls `onChangeText` with an empty text. A caller that
 * passes its own must empty `value` itself if the text should go.
 */
export function SearchField({
  value,
  onChangeText,
  placeholder,
  autoFocus,
  onClear = () => onChangeText(''),
  style,
  inputRef,
}: SearchFieldProps) {
  const { c } = useTheme();
  const t = useT();
  const styles = useStyles();
  const [isFocused, setFocused] = useState(false);

  // The clear button depends on the exact text, so a single space already shows it. Its touch area
  // is 44 wide: 16 for the icon, 4 of padding and 10 of `hitSlop` on each side.
  return (
    <View style={[styles.field, isFocused && styles.focused, style]}>
      <Icon name="search" size={18} color={c.faint} />
      <TextInput
        ref={inputRef}
        value={value}
        onChangeText={onChangeText}
        placeholder={placeholder}
        aria-label={placeholder}
        autoFocus={autoFocus}
        autoCapitalize="none"
        placeholderTextColor={c.faint}
        selectionColor={c.accent}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        style={styles.input}
      />
      {value !== '' && (
        <Pressy
          onPress={onClear}
          aria-label={t('common.clearSearch')}
          hitSlop={10}
          style={styles.clear}
        >
          <Icon name="close" size={16} color={c.muted} />
        </Pressy>
      )}
    </View>
  );
}

/**
 * `focused` changes only the colour of the border, not its width, so nothing moves when the focus
 * changes. `alignSelf: 'stretch'` makes the input as high as the field allows, so that a tap above
 * or below the text still reaches it.
 */
const useStyles = makeStyles((c, _type, f) => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 46,
    paddingHorizontal: 16,
    borderRadius: 15,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.raised,
  },
  focused: { borderColor: c.accentLine },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    fontFamily: f.body,
    fontSize: 15,
    color: c.text,
    // No outline, because the field around the input shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  clear: { padding: 4 },
}));
