/*
 * Tells the reader that a message was forwarded, with a second arrow and another text once
 * isFrequentlyForwarded accepts the number of hops.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { isFrequentlyForwarded } from '@/messages/rules/forwardRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';

interface ForwardedLabelProps {
  /** How often the message has been forwarded. */
  hops?: number;
  isOwn: boolean;
}

export function ForwardedLabel({ hops = 0, isOwn }: ForwardedLabelProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // A missing count defaults to 0, so messages that were not forwarded get no label.
  if (hops < 1) return null;
  const isFrequent = isFrequentlyForwarded(hops);
  const color = isOwn ? c.mineMeta : c.muted;
  return (
    <View style={styles.row}>
      <Icon name="forward" size={13} color={color} />
      {isFrequent && <Icon name="forward" size={13} color={color} style={styles.second} />}
      <Text style={[styles.label, { color }]}>
        {t(isFrequent ? 'messages.forwardedMany' : 'messages.forwarded')}
      </Text>
    </View>
  );
}

/**
 * The negative margin slides the second arrow over the first: 13 wide plus a gap of 4 minus 11
 * puts its left edge at 6, so the two overlap by 7.
 */
const useStyles = makeStyles((_c, type) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  second: { marginLeft: -11 },
  label: { ...type.caption, fontStyle: 'italic' },
}));
