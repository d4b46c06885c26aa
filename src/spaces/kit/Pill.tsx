/*
 * A small tag with an optional icon and a text, both in one ink on a faint background.
 */
import { Text, View } from 'react-native';
import { Ico, type IcoName } from './Ico';
import { spacesStyles, useS } from './tokens';

export function Pill({ text, color, icon }: { text: string; color?: string; icon?: IcoName }) {
  const S = useS();
  const styles = useStyles();
  const ink = color ?? S.accentLight;

  // A text that is too long is cut off after one line, so the pill never grows taller by wrapping.
  return (
    <View style={styles.pill}>
      {icon && <Ico name={icon} size={11} color={ink} />}
      <Text numberOfLines={1} style={[styles.text, { color: ink }]}>
        {text}
      </Text>
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  pill: {
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderRadius: 4,
    backgroundColor: S.hover,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
  },
  text: { fontSize: 10.5, fontWeight: '600' },
}));
