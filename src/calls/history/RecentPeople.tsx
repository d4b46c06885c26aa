/*
 * Shows a horizontal row of avatars, one for each person or group that recentPeople picks from the
 * entries. Tapping one passes that newest call to callBack, which takes the call type from it.
 */
import { ScrollView, Text, View } from 'react-native';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { zoomIn } from '@/ui/motion/entering';
import { MotionView, startingAfter } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { PeerAvatar } from './CallMarks';
import { callBack } from './callBack';
import { recentPeople } from './historyRules';

/**
 * The people and groups of the latest calls. A tap calls them again, with voice or video like the
 * last time.
 */
export function RecentPeople({ entries }: { entries: CallLogEntry[] }) {
  const t = useT();
  const styles = useStyles();
  // The peerId can serve as key, because recentPeople keeps one call per peer. The tiles appear
  // one after another, with delays of 60, 110 and so on up to 310 for the sixth. Only the first
  // word of the name is visible, but the label has all of it.
  return (
    <View style={styles.section}>
      <Eyebrow style={styles.heading}>{t('calls.favourites')}</Eyebrow>
      <ScrollView
        horizontal
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={styles.row}
      >
        {recentPeople(entries).map((entry, place) => (
          <MotionView key={entry.peerId} style={[zoomIn, startingAfter(60 + 50 * place)]}>
            <Pressy
              aria-label={t('calls.callPerson', { name: entry.peerName })}
              onPress={() => callBack(entry)}
              scaleTo={0.92}
              style={styles.person}
            >
              <PeerAvatar entry={entry} size={58} square />
              <Text numberOfLines={1} style={styles.name}>
                {entry.peerName.split(' ')[0]}
              </Text>
            </Pressy>
          </MotionView>
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * The avatar of 58 is centred in a tile of 66, which leaves 4 on each side. With the row's padding
 * of 16, the first avatar starts at 20, in line with the heading.
 */
const useStyles = makeStyles((_c, type) => ({
  section: { gap: 10 },
  heading: { paddingHorizontal: 20 },
  row: { gap: 8, paddingHorizontal: 16 },
  person: { width: 66, alignItems: 'center', gap: 6 },
  name: { ...type.caption, maxWidth: '100%' },
}));
