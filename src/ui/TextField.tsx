import { type ComponentProps, type ReactNode, useState } from 'react';
import { type StyleProp, Text, TextInput, View, type ViewStyle } from 'react-native';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon, type IconName } from './icons/Icon';
import { fadeIn } from './motion/entering';
import { MotionView } from './motion/Motion';
import { Spoken } from './Spoken';

interface TextFieldProps extends ComponentProps<typeof TextInput> {
  label?: string;
  icon?: IconName;
  /** Message that explains what is wrong with the typed text. */
  error?: string;
  /** Shown at the end of the field. */
  right?: ReactNode;
  containerStyle?: StyleProp<ViewStyle>;
}

/** For addresses and other texts that the keyboard must not correct. */
export const AS_TYPED = { autoCapitalize: 'none', autoCorrect: false } as const;

/**
 * For all fields of a form but the last. Enter is labelled "next", and leaves the keyboard open.
 */
export const GOES_ON = { returnKeyType: 'next', submitBehavior: 'submit' } as const;

/** Without a `label`, screen readers read the placeholder as the name of the field. */
export function TextField({
  label,
  icon,
  error,
  right,
  containerStyle,
  style,
  ...props
}: TextFieldProps) {
  const { c } = useTheme();
  const styles = useStyles();
  const [isFocused, setFocused] = useState(false);

  return (
    <View style={[styles.container, containerStyle]}>
      {label && <Text style={styles.label}>{label}</Text>}
      <View style={[styles.field, isFocused && styles.focused, !!error && styles.wrong]}>
        {icon && (
          <Icon
            name={icon}
            size={19}
            color={isFocused ? c.accentText : c.faint}
            style={props.multiline && styles.firstLine}
          />
        )}
        <TextInput
          aria-label={label ?? props.placeholder}
          placeholderTextColor={c.placeholder}
          selectionColor={c.accent}
          {...props}
          onFocus={(event) => {
            setFocused(true);
            props.onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            props.onBlur?.(event);
          }}
          style={[styles.input, props.multiline && styles.lines, style]}
        />
        {right}
      </View>
      {!!error && (
        <Spoken role="alert">
          <MotionView style={fadeIn}>
            <Text style={styles.error}>{error}</Text>
          </MotionView>
        </Spoken>
      )}
    </View>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  container: { gap: 8 },
  label: type.label,
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 54,
    paddingHorizontal: 16,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.line2,
    backgroundColor: c.raised,
  },
  // The border is half a point thicker, and the padding half a point smaller, so that the text
  // doesn't move.
  focused: { borderWidth: 1.5, paddingHorizontal: 15.5, borderColor: c.accent },
  wrong: { borderWidth: 1.5, paddingHorizontal: 15.5, borderColor: c.danger },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    fontFamily: f.body,
    fontSize: 16,
    color: c.text,
    // No outline, because the field around the input shows the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  lines: { minHeight: 84, maxHeight: 180, paddingVertical: 15, textAlignVertical: 'top' },
  firstLine: { alignSelf: 'flex-start', marginTop: 16 },
  error: { ...type.caption, color: c.danger },
}));
