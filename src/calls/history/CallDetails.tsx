/*
 * Draws the details pane for one selected call: avatar, name, tiles to call back or open the chat,
 * and the calls shared with the same peer. Everything comes from the two props, and the pane keeps
 * no state of its own. CallsScreen passes the loaded history as the entries, so older calls
 * outside it don't appear here. The tiles hand the entry to callBack and openChatOf, which find
 * the conversation.
 */
import dayjs from 'dayjs';
import { router } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Ripple } from '@/ui/motion/Ripple';
import { Panel } from '@/ui/Panel';
import { Pill } from '@/ui/Pill';
import { Pressy } from '@/ui/Pressy';
import { callClock } from '../screen/callStatusText';
import { DirectionArrow, PeerAvatar } from './CallMarks';
import { callBack, openChatOf } from './callBack';
import { groupOf, kindText } from './historyRules';

/**
 * Shown next to the list on a wide window: the person or group of a call, and all calls with them.
 */
export function CallDetails({ entry, entries }: { entry: CallLogEntry; entries: CallLogEntry[] }) {
  const t = useT();
  const styles = useStyles();
  const { peerId, peerName } = entry;
  // The voice and video tiles pass their type explicitly, so a video call can be returned as a
  // voice call. The profile tile is left out for groups, because their peerId is a prefixed
  // conversation id and not a user id. The panel matches calls by peerId, so the selected call is
  // listed there too. A duration of 0 is shown as a dash.
  return (
    <ScrollView contentContainerStyle={styles.pane}>
      <Ripple size={132}>
        <PeerAvatar entry={entry} size={132} />
      </Ripple>
      <Text role="heading" style={styles.name}>
        {peerName}
      </Text>
      <Pill icon="lock" label={t('calls.encrypted')} style={styles.pill} />
      <View style={styles.actions}>
        <Action icon="phone" label={t('calls.voice')} onPress={() => callBack(entry, 'voice')} />
        <Action icon="video" label={t('calls.video')} onPress={() => callBack(entry, 'video')} />
        <Action icon="chat" label={t('calls.message')} onPress={() => openChatOf(entry)} />
        {!groupOf(entry) && (
          <Action
            icon="user"
            label={t('calls.profile')}
            onPress={() => router.navigate({ pathname: '/profile/[id]', params: { id: peerId } })}
          />
        )}
      </View>
      <Panel style={styles.history}>
        <Eyebrow>{t('calls.history')}</Eyebrow>
        {entries
          .filter((one) => one.peerId === peerId)
          .map((one) => (
            <View key={one.id} style={styles.line}>
              <DirectionArrow direction={one.direction} />
              <View style={styles.texts}>
                <Text style={[styles.kind, one.direction === 'missed' && styles.missed]}>
                  {kindText(t, one)}
                </Text>
                <Text style={styles.detail}>
                  {dayjs(one.createdAt).format('ddd D MMM, h:mm A')}
                </Text>
              </View>
              <Text style={styles.detail}>{one.duration > 0 ? callClock(one.duration) : '—'}</Text>
            </View>
          ))}
      </Panel>
    </ScrollView>
  );
}

/**
 * The label is both the visible text and the accessible name, so the two can't drift apart.
 */
function Action({ icon, label, onPress }: { icon: IconName; label: string; onPress: () => void }) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <Pressy aria-label={label} onPress={onPress} hoverStyle={styles.hovered} style={styles.action}>
      <Icon name={icon} size={22} color={c.accentText} />
      <Text style={styles.actionText}>{label}</Text>
    </Pressy>
  );
}

/**
 * Four tiles need at least 4 × 92 + 3 × 10 = 398 points, so the actions wrap when the pane is
 * narrower than that plus its padding. The history panel needs its full width set, because the
 * pane centres its children and would otherwise shrink it to its content.
 */
const useStyles = makeStyles((c, type) => ({
  pane: { alignItems: 'center', gap: 14, padding: 32, paddingTop: 80 },
  name: { ...type.title, marginTop: 20, textAlign: 'center' },
  pill: { alignSelf: 'center' },
  actions: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    gap: 10,
    marginVertical: 10,
  },
  action: {
    minWidth: 92,
    alignItems: 'center',
    gap: 6,
    padding: 14,
    borderRadius: 18,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  hovered: { backgroundColor: c.raised },
  actionText: { ...type.label, color: c.text },
  history: { width: '100%', maxWidth: 520, gap: 14, padding: 20 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1 },
  kind: type.body,
  missed: { color: c.danger },
  detail: type.caption,
}));
