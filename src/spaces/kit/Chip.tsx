/*
 * A small pill with a label and an optional icon, usable as a plain button or as a choice. It
 * keeps no state: the caller passes `chosen` and handles the press.
 */
import { Text } from 'react-native';
import { Hoverable, type HoverableProps } from './Hoverable';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

interface ChipProps extends Omit<HoverableProps, 'children'> {
  label: string;
  icon?: IcoName;
  /** Only for a chip that is a radio button or a checkbox. */
  chosen?: boolean;
}

/**
 * `props` come after the defaults, so a caller can replace the spoken label, as `ChipChoice` does.
 * Without `chosen`, `aria-checked` stays undefined and the chip isn't announced as checkable.
 */
export function Chip({ label, icon, chosen, style, ...props }: ChipProps) {
  const S = useS();
  const styles = useStyles();
  const color = chosen ? S.accentLight : S.text2;

  return (
    <Hoverable
      aria-checked={chosen}
      aria-label={label}
      hoverStyle={chosen ? {} : undefined}
      {...props}
      style={[styles.chip, chosen && styles.chosen, style]}
    >
      {icon && <Ico name={icon} size={14} color={color} />}
      <Text style={[styles.text, { color }]}>{label}</Text>
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  chip: {
    minWidth: 40,
    minHeight: 32,
    paddingHorizontal: 12,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: S.borderLight,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
  },
  chosen: { backgroundColor: S.active, borderColor: S.activeBorder },
  text: { fontSize: 13, fontWeight: '500' },
}));
