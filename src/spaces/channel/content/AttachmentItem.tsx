/*
 * Shows an attachment of a message either as a photo or as a card with its name and facts. The
 * MIME type and `inline` decide between the two. A photo asks for its address as soon as it is
 * rendered, while a card calls `openAttachment` only on a tap and shows a spinner until that call
 * is over.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { formatBytes } from '@/media/uploadLimit';
import { Picture } from '@/platform/media/Picture';
import { Spinner } from '@/ui/Spinner';
import { useIsGone } from '@/ui/useIsGone';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import type { SpaceAttachment } from '../../model/message';
import { openAttachment } from '../../state/files/attachmentFiles';
import { useAttachmentUri } from '../../state/files/useAttachmentUri';
import { useSpacesStore } from '../../state/spacesStore';
import { useIsStill } from '../media/useIsStill';

interface AttachmentItemProps {
  attachment: SpaceAttachment;
  /** Show images themselves, not only their file names. */
  inline: boolean;
}

/**
 * Image types that can be animated. Only these are asked to hold still.
 */
const MOVING_TYPES = ['image/gif', 'image/webp'];

/** Only photos load by themselves. Other files are downloaded when they are tapped. */
export function AttachmentItem({ attachment, inline }: AttachmentItemProps) {
  return inline && isPhoto(attachment) ? (
    <Photo attachment={attachment} />
  ) : (
    <FileCard attachment={attachment} />
  );
}

const isPhoto = ({ mime }: SpaceAttachment) => mime.startsWith('image/');

function Photo({ attachment }: { attachment: SpaceAttachment }) {
  const S = useS();
  const styles = useStyles();
  const isStill = useIsStill();
  // Neither an address nor an error means that the photo is still loading, which is when the
  // spinner shows.
  const { uri, error } = useAttachmentUri(attachment);
  // Width and height may be missing or zero, and the ratio is then 4:3. An image of 100 by 1000
  // has a ratio of 0.1, which is raised to 0.5, so its box is twice as tall as it is wide.
  const { name, mime, width, height } = attachment;
  // Limit the ratio. The sender sets it, and a very tall image would push everything else off the
  // screen.
  const aspectRatio = width && height ? Math.min(Math.max(width / height, 0.5), 8) : 4 / 3;

  return (
    <View role="img" aria-label={name} style={[styles.picture, { aspectRatio }]}>
      {uri && <Picture source={uri} fit="cover" still={isStill && MOVING_TYPES.includes(mime)} />}
      {error && <Text style={styles.detail}>{error}</Text>}
      {!uri && !error && <Spinner color={S.text3} />}
    </View>
  );
}

function FileCard({ attachment }: { attachment: SpaceAttachment }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const run = useSpacesStore((state) => state.run);
  const isGone = useIsGone();
  const [isOpening, setOpening] = useState(false);
  const { name, size, enc } = attachment;
  // An unknown size, a size of 0 and a missing `enc` leave falsy entries, which the filter drops
  // so that no stray separator appears. If nothing remains, the card shows a blank in place of the
  // facts.
  const facts = [size && formatBytes(size), enc && t('common.endToEnd')].filter(Boolean);

  async function open() {
    // Ignores taps while a download is running, because the card stays pressable during that time.
    if (isOpening) return;
    setOpening(true);
    await run(() => openAttachment(attachment));
    // The card may have left the screen during the wait, and its state is then left alone.
    if (!isGone()) setOpening(false);
  }

  return (
    <Hoverable
      aria-label={t('spaces.msg.openFile', { name })}
      aria-busy={isOpening}
      onPress={open}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <Ico
        name={isPhoto(attachment) ? 'image' : 'document-attach'}
        size={26}
        color={S.accentLight}
      />
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <Text style={styles.detail}>{facts.join(' · ') || ' '}</Text>
      </View>
      {isOpening && <Spinner color={S.text3} />}
    </Hoverable>
  );
}

/**
 * The photo box takes no pointer events, so a tap on it reaches whatever lies behind it. The card
 * has no such rule, because it must react to taps itself.
 */
const useStyles = spacesStyles((S) => ({
  picture: {
    width: '100%',
    maxWidth: 400,
    marginTop: 4,
    borderRadius: 8,
    overflow: 'hidden',
    backgroundColor: S.bg3,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  card: {
    maxWidth: 420,
    marginTop: 4,
    padding: 10,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  hovered: { borderColor: S.borderLight, backgroundColor: S.card },
  words: { flex: 1 },
  name: { color: S.text, fontSize: 14, fontWeight: '500' },
  detail: { color: S.text3, fontSize: 12 },
}));
