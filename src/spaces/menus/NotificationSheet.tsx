/*
 * Edits how a space, or one of its channels, notifies the user. The sheet keeps no draft: it reads
 * the stored setting, and each tap writes a complete setting back through `setNotification`.
 */
import dayjs from 'dayjs';
import { StyleSheet, View } from 'react-native';
import { serverNow } from '@/core/serverClock';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useNow } from '@/ui/useNow';
import { ChoiceRow } from '../kit/ChoiceRow';
import { SectionLabel } from '../kit/SectionLabel';
import { Sheet } from '../kit/Sheet';
import { ToggleRow } from '../kit/ToggleRow';
import type { NotificationSetting } from '../model/message';
import { useSpacesStore } from '../state/spacesStore';

interface NotificationSheetProps {
  visible: boolean;
  onClose: () => void;
  spaceId: string;
  /** The settings apply to the whole space if this is missing. */
  channelId?: string | null;
}

/**
 * The order is that of the rows. Each name also completes two translation keys, for example
 * `spaces.ui.notif.all` and `spaces.ui.notif.allDesc`.
 */
const LEVELS = ['all', 'mentions', 'nothing'] as const;
/**
 * Muting is stored as an end time, so the switch sets one 365 days ahead, which is 31,536,000,000
 * ms.
 */
const MUTE_MS = 365 * 24 * 60 * 60_000;

const muteEnd = () => new Date(serverNow() + MUTE_MS).toISOString();

export function NotificationSheet(props: NotificationSheetProps) {
  const { visible, onClose, spaceId, channelId = null } = props;
  const t = useT();
  const tx = useTx();
  const now = useNow();
  const setNotification = useSpacesStore((state) => state.setNotification);
  // A setting for the whole space may have a null or a missing `channelId`. Both count as null
  // here, like the prop.
  const stored = useSpacesStore(({ notif }) =>
    notif.find((one) => one.spaceId === spaceId && (one.channelId ?? null) === channelId),
  );
  const { level = null, mutedUntil = null } = stored ?? {};
  // Without an end time, `Date.parse('')` gives NaN, and NaN > now is false. A mute that has run
  // out counts as unmuted too.
  const isMuted = Date.parse(mutedUntil ?? '') > now;

  // The patch comes last, so it replaces one value and keeps the other: a new level doesn't end a
  // mute.
  const change = (patch: Partial<NotificationSetting>) =>
    setNotification({ spaceId, channelId, level, mutedUntil, ...patch });

  return (
    <Sheet
      visible={visible}
      onClose={onClose}
      title={tx(channelId ? 'Channel Notifications' : 'Notification Settings')}
    >
      <ToggleRow
        title={tx(channelId ? 'Mute Channel' : 'Mute Space')}
        description={
          isMuted
            ? t('spaces.ui.mutedUntil', { time: dayjs(mutedUntil).format('D MMM YYYY, h:mm A') })
            : t('spaces.ui.muteHint')
        }
        value={isMuted}
        onChange={(mutes) => change({ mutedUntil: mutes ? muteEnd() : null })}
      />
      <View role="radiogroup" aria-label={t('spaces.ui.notifyAbout')} style={styles.levels}>
        <SectionLabel>{t('spaces.ui.notifyAbout')}</SectionLabel>
        {(channelId ? [null, ...LEVELS] : LEVELS).map((value) => {
          // Null, which only channels offer, needs a name for its key and texts. The stored level
          // remains null.
          const name = value ?? 'default';
          return (
            <ChoiceRow
              key={name}
              label={t(`spaces.ui.notif.${name}`)}
              hint={t(`spaces.ui.notif.${name}Desc`)}
              chosen={value === level}
              onPress={() => change({ level: value })}
            />
          );
        })}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ levels: { marginTop: 12, gap: 4 } });
