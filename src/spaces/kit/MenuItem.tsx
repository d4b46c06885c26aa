/*
 * One row of a menu: an optional icon, a label with an optional hint below it, and an optional
 * element at the right end. Props that it doesn't use itself go on to `Hoverable`, which handles
 * presses and hovering.
 */
import type { ReactElement, ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Hoverable, type HoverableProps } from './Hoverable';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

interface MenuItemProps extends Omit<HoverableProps, 'children'> {
  /** The name of an icon, or an element to show instead. */
  icon?: IcoName | ReactElement;
  label: string;
  hint?: string;
  right?: ReactNode;
  danger?: boolean;
}

export function MenuItem({ icon, label, hint, right, danger, style, ...props }: MenuItemProps) {
  const S = useS();
  const styles = useStyles();
  // Shared by the label and an icon given by name. An element passed as `icon` keeps its own
  // colours.
  const color = danger ? S.danger : S.text2;

  return (
    <Hoverable aria-label={label} {...props} style={[styles.item, style]}>
      {icon && (
        <View style={styles.icon}>
          {typeof icon === 'string' ? <Ico name={icon} size={19} color={color} /> : icon}
        </View>
      )}
      <View style={styles.texts}>
        <Text style={[styles.label, { color }]}>{label}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
      {right}
    </Hoverable>
  );
}

/**
 * The icon column is at least as wide as a named icon, 19, so labels stay aligned below each
 * other. `texts` takes the free width and so pushes `right` to the end.
 */
const useStyles = spacesStyles((S) => ({
  item: {
    minHeight: 42,
    paddingHorizontal: 10,
    paddingVertical: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
  },
  icon: { minWidth: 19, alignItems: 'center' },
  texts: { flex: 1, gap: 1 },
  label: { fontSize: 14, fontWeight: '500' },
  hint: { color: S.text3, fontSize: 12.5 },
}));
