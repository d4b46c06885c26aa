import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { CheckMark } from '../CheckMark';
import { Pressy } from '../Pressy';

interface NameRowProps {
  picture: ReactNode;
  name: string;
  nameColor?: string;
  /** Shown before the detail. */
  mark?: ReactNode;
  detail?: string;
  detailLines?: number;
  /**
   * Shown at the end of the row. If the row has an `onPress`, put buttons into `beside` instead.
   */
  right?: ReactNode;
  beside?: ReactNode;
  /** Makes the row a checkbox. */
  checked?: boolean;
  /** Whether the person or chat of this row is open next to the list. */
  selected?: boolean;
  /** Text for screen readers, if they should read more than the name. */
  label?: string;
  onPress?: () => void;
  onLongPress?: () => void;
  disabled?: boolean;
  /** Removes the side margins, for use in a sheet or card that has its own. */
  flush?: boolean;
}

/** A person or a chat in a list. */
export function NameRow(props: NameRowProps) {
  const { name, nameColor, detail, checked, selected, onPress, flush } = props;
  const styles = useStyles();
  const isTinted = checked || selected;
  const content = (
    <>
      {props.picture}
      <View style={styles.texts}>
        <Text numberOfLines={1} style={[styles.name, !!nameColor && { color: nameColor }]}>
          {name}
        </Text>
        {!!detail && (
          <View style={styles.line}>
            {props.mark}
            <Text numberOfLines={props.detailLines ?? 1} style={styles.detail}>
              {detail}
            </Text>
          </View>
        )}
      </View>
      {props.right}
      {checked !== undefined && <CheckMark checked={checked} />}
    </>
  );

  if (!onPress) return <View style={[styles.content, !flush && styles.inset]}>{content}</View>;
  return (
    <View style={[styles.frame, !flush && styles.margin, isTinted && styles.tinted]}>
      <Pressy
        role={checked === undefined ? 'button' : 'checkbox'}
        aria-checked={checked}
        aria-label={props.label ?? name}
        onPress={onPress}
        onLongPress={props.onLongPress}
        disabled={props.disabled}
        scaleTo={0.985}
        hoverStyle={!isTinted && styles.hovered}
        style={[styles.content, styles.pressed]}
      >
        {content}
      </Pressy>
      {props.beside && <View style={styles.beside}>{props.beside}</View>}
    </View>
  );
}

const useStyles = makeStyles((c, type) => ({
  frame: { flexDirection: 'row', alignItems: 'center', marginVertical: 1, borderRadius: 16 },
  margin: { marginHorizontal: 8 },
  inset: { paddingHorizontal: 20 },
  content: { flexDirection: 'row', alignItems: 'center', gap: 13, paddingVertical: 9 },
  // The focus outline is inside the row, because a list would cut it off outside.
  pressed: { flex: 1, minWidth: 0, paddingHorizontal: 12, borderRadius: 16, outlineOffset: -2 },
  hovered: { backgroundColor: c.tint },
  tinted: { backgroundColor: c.accentTint },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  line: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { ...type.bodyMuted, flexShrink: 1 },
  beside: { minWidth: 56, alignItems: 'center', paddingLeft: 4, paddingRight: 8 },
}));
