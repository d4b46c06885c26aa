import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '@/theme/ThemeProvider';
import { CheckMark } from '../CheckMark';
import { Pressy } from '../Pressy';

interface NameRowProps {
  picture: ReactNode;
  name: string;
  nameColor?: string;
  /** Stands before the detail. */
  mark?: ReactNode;
  detail?: string;
  detailLines?: number;
  /** Stands at the end. In a row that takes a press, a button belongs in `beside`. */
  right?: ReactNode;
  beside?: ReactNode;
  /** Makes the row a check box. */
  checked?: boolean;
  /** What the row opens is shown next to the list. */
  selected?: boolean;
  /** What is read aloud, if that is more than the name. */
  label?: string;
  onPress?: () => void;
  onLongPress?: () => void;
  disabled?: boolean;
  /** In a sheet or a card, which has a margin of its own. */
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
  // The outline lies inside, where no list cuts it off.
  pressed: { flex: 1, minWidth: 0, paddingHorizontal: 12, borderRadius: 16, outlineOffset: -2 },
  hovered: { backgroundColor: c.tint },
  tinted: { backgroundColor: c.accentTint },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  line: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { ...type.bodyMuted, flexShrink: 1 },
  beside: { minWidth: 56, alignItems: 'center', paddingLeft: 4, paddingRight: 8 },
}));
