import { Text, View } from 'react-native';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Rise } from '@/ui/motion/Rise';
import { Pressy } from '@/ui/Pressy';
import { DirectionArrow, PeerAvatar } from './CallMarks';
import { callBack } from './callBack';
import { detailText, kindText } from './historyRules';

interface CallRowProps {
  entry: CallLogEntry;
  index: number;
  isSelected: boolean;
  onPress: () => void;
}

export function CallRow({ entry, index, isSelected, onPress }: CallRowProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { peerName: name, direction } = entry;
  const isVideo = entry.callType === 'video';
  return (
    <Rise index={index} style={[styles.row, isSelected && styles.selected]}>
      <Pressy
        aria-label={t('calls.callA11y', { name, kind: kindText(t, entry) })}
        onPress={onPress}
        scaleTo={0.98}
        hoverStyle={!isSelected && styles.hovered}
        style={styles.main}
      >
        <PeerAvatar entry={entry} size={48} />
        <View style={styles.lines}>
          <Text numberOfLines={1} style={[styles.name, direction === 'missed' && styles.missed]}>
            {name}
          </Text>
          <View style={styles.line}>
            <DirectionArrow direction={direction} />
            <Text numberOfLines={1} style={styles.detail}>
              {detailText(t, entry)}
            </Text>
          </View>
        </View>
      </Pressy>
      <IconButton
        icon={isVideo ? 'video' : 'phone'}
        color={c.accentText}
        label={t(isVideo ? 'calls.videoCallPerson' : 'calls.callPerson', { name })}
        onPress={() => callBack(entry)}
      />
    </Rise>
  );
}

const useStyles = makeStyles((c, type) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    marginHorizontal: 8,
    paddingRight: 8,
    borderRadius: 18,
  },
  selected: { backgroundColor: c.accentTint },
  main: {
    flex: 1,
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 13,
    paddingHorizontal: 12,
    borderRadius: 18,
    outlineOffset: -2,
  },
  hovered: { backgroundColor: c.tint },
  lines: { flex: 1, minWidth: 0, gap: 2 },
  name: type.name,
  missed: { color: c.danger },
  line: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  detail: { ...type.bodyMuted, flexShrink: 1 },
}));
