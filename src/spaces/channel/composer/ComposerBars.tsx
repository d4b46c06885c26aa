/*
 * Draws the small strips that belong to a message composer: the message being replied to, a notice
 * about lost photos, the attached images, and a status row. These components hold no state of
 * their own; closing or removing something goes through callbacks, so whoever passes the props
 * decides what changes. The status row is the exception on the reading side: it takes the typing
 * members straight from the spaces store. One themed style set at the end serves all four.
 */
import { Text, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { useT } from '@/i18n/translate';
import { Spoken } from '@/ui/Spoken';
import { TypingDots } from '@/ui/TypingDots';
import { useBackKey } from '@/ui/useBackKey';
import { Ico } from '../../kit/Ico';
import { IconBtn } from '../../kit/IconBtn';
import { spacesStyles, useS } from '../../kit/tokens';
import { useMemberDisplay } from '../../kit/useMemberDisplay';
import type { SpaceChannel } from '../../model/channel';
import { MAX_MESSAGE_LENGTH, type SpaceAttachment, type SpaceMessage } from '../../model/message';
import { dataOf, memberDisplay, useUnknownName } from '../../state/selectors';
import { useSpacesStore } from '../../state/spacesStore';

export function ReplyBar({ message, onCancel }: { message: SpaceMessage; onCancel: () => void }) {
  const t = useT();
  const styles = useStyles();
  const { name } = useMemberDisplay(message.spaceId, message.authorId);
  // The back key gets the same callback as the close button, so both ways out cancel the reply
  // alike.
  useBackKey(onCancel);
  return (
    <View style={styles.bar}>
      <Text numberOfLines={1} style={[styles.text, styles.fill]}>
        {t('spaces.composer.replyingTo')} <Text style={styles.name}>{name}</Text>
      </Text>
      <IconBtn name="close" size={16} label={t('spaces.composer.cancelReply')} onPress={onCancel} />
    </View>
  );
}

export function LostPhotos({ count, onClose }: { count: number; onClose: () => void }) {
  const t = useT();
  const styles = useStyles();
  return (
    <Spoken role="alert" style={styles.bar}>
      <Text style={[styles.text, styles.fill]}>{t('spaces.composer.photoLost', { count })}</Text>
      <IconBtn name="close" size={16} label={t('common.close')} onPress={onClose} />
    </Spoken>
  );
}

interface AttachmentChipsProps {
  attachments: SpaceAttachment[];
  /**
   * Receives the object from `attachments` itself, not a copy or an id. `removeImage` in the draft
   * store compares by identity, so a copied object would remove nothing.
   */
  onRemove: (attachment: SpaceAttachment) => void;
}

export function AttachmentChips({ attachments, onRemove }: AttachmentChipsProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  return (
    <View style={styles.chips}>
      {attachments.map((attachment) => (
        <View key={attachment.id} style={[styles.bar, styles.chip]}>
          <Ico name="image" size={16} color={S.accentLight} />
          <Text numberOfLines={1} style={styles.text}>
            {attachment.name}
          </Text>
          <IconBtn
            name="close"
            size={15}
            label={t('spaces.composer.removeAttachment')}
            onPress={() => onRemove(attachment)}
          />
        </View>
      ))}
    </View>
  );
}

interface MetaRowProps {
  channel: SpaceChannel;
  /** Length of the text that is being written. */
  length: number;
  /**
   * Only adds a note behind the slow mode text. It shows nothing when the channel has no slow
   * mode.
   */
  bypasses: boolean;
}

/**
 * Shows who is typing, the slow mode, and the characters left when the limit is near. Keeps its
 * height when empty, so that the layout doesn't move.
 */
export function MetaRow({ channel: { id, spaceId, slowmodeSec }, length, bypasses }: MetaRowProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const unknown = useUnknownName();
  // The selector builds a new array at each run, so `useShallow` compares the names one by one.
  // Without it, the store would seem changed at every check and the row would render again and
  // again. A channel without an entry in `typing` gives an empty list.
  const names = useSpacesStore(
    useShallow((state) =>
      Object.keys(state.typing[id] ?? {}).map(
        (userId) => memberDisplay(userId, dataOf(state, spaceId), state.users, unknown).name,
      ),
    ),
  );
  // Counts the text as typed, while `sendDraft` checks it after names became longer mention
  // tokens, so a send can fail although some characters seem left. The number appears from 499
  // down, turns to the danger colour from 99 down, and goes below zero if the text is too long.
  const left = MAX_MESSAGE_LENGTH - length;

  // The typing text is rendered even when empty, because it grows and so pushes the counter and
  // slow mode to the far end. With five people typing, it gets three names but a count of 5. Slow
  // mode uses a ternary, since `0 && …` would leave a bare 0 outside a `Text`, which React Native
  // doesn't allow.
  return (
    <View style={styles.meta}>
      {names.length > 0 && <TypingDots compact />}
      <Text numberOfLines={1} style={[styles.small, styles.typing]}>
        {names.length > 0 &&
          t('spaces.composer.typing', { names: names.slice(0, 3).join(', '), count: names.length })}
      </Text>
      {left < 500 && <Text style={[styles.small, left < 100 && styles.danger]}>{left}</Text>}
      {slowmodeSec ? (
        <>
          <Ico name="timer-outline" size={13} color={S.text3} />
          <Text numberOfLines={1} style={styles.small}>
            {t('spaces.composer.slowmode', { sec: slowmodeSec })}
            {bypasses && ` ${t('spaces.composer.bypassed')}`}
          </Text>
        </>
      ) : null}
    </View>
  );
}

const useStyles = spacesStyles((S) => ({
  bar: {
    marginBottom: 4,
    paddingLeft: 12,
    paddingRight: 4,
    borderRadius: 8,
    backgroundColor: S.bg1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  text: { flexShrink: 1, color: S.text2, fontSize: 13 },
  fill: { flex: 1 },
  name: { color: S.text, fontWeight: '700' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 4 },
  chip: { maxWidth: 220 },
  meta: { minHeight: 22, paddingHorizontal: 4, flexDirection: 'row', alignItems: 'center', gap: 5 },
  small: { flexShrink: 1, color: S.text3, fontSize: 12 },
  typing: { flexGrow: 1, flexShrink: 0, maxWidth: '60%' },
  danger: { color: S.danger },
}));
