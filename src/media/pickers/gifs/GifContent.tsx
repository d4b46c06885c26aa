/*
 * Shows the GIF of a message in a box with a small tag. The media goes through useDecryptedUri,
 * and its result decides what the box contains: a spinner while there is neither an address nor an
 * error, a text after a failure, and otherwise a looping video or a picture, depending on the MIME
 * type. The box has its height from the start, so the message doesn't jump when the file is ready.
 */
import { Text, View } from 'react-native';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useDecryptedUri } from '@/media/useDecryptedUri';
import { LoopingVideo } from '@/platform/media/LoopingVideo';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { useReducedMotion } from '@/ui/motion/engine';
import { Pressy } from '@/ui/Pressy';
import { Spinner } from '@/ui/Spinner';

interface GifContentProps {
  message: MessageRecord;
  onLongPress?: () => void;
}

const WIDTH = 240;

/** The GIF of a message, which may be a video. */
export function GifContent({ message: { media }, onLongPress }: GifContentProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const isStill = useReducedMotion();
  const { uri, error, retry } = useDecryptedUri(media);
  // A tap does something only after an error, when it tries again. A long press is passed on to
  // the parent in any state.
  return (
    <Pressy
      onPress={error ? retry : undefined}
      onLongPress={onLongPress}
      delayLongPress={280}
      aria-label="GIF"
      scaleTo={0.98}
      style={[styles.box, { height: gifHeight(media) }]}
    >
      {!uri ? (
        error ? (
          <Text style={styles.failure}>{t('stickers.gifFailed')}</Text>
        ) : (
          <Spinner color={c.accent} />
        )
      ) : media?.mimeType === 'video/mp4' ? (
        <LoopingVideo uri={uri} still={isStill} />
      ) : (
        <Picture source={uri} fit="cover" still={isStill} />
      )}
      <View style={styles.tag}>
        <Text allowFontScaling={false} style={styles.tagText}>
          GIF
        </Text>
      </View>
    </Pressy>
  );
}

/** The height of a GIF in its message. A GIF without a size is shown as a square. */
function gifHeight(media: MessageRecord['media']): number {
  // "||" rather than "??", so that a stored size of 0 also counts as unknown and can't cause a
  // division by zero.
  const [width, height] = [media?.width || 200, media?.height || 200];
  // 480 × 270 gives a height of 135. A banner of 400 × 100 would be 60 high and is raised to 120;
  // a tall 100 × 400 would be 960 and is cut to 320.
  return Math.round(Math.max(120, Math.min(320, (WIDTH * height) / width)));
}

const useStyles = makeStyles((c, type, f) => ({
  box: {
    width: WIDTH,
    maxWidth: '100%',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    overflow: 'hidden',
    backgroundColor: c.field,
  },
  failure: { ...type.caption, padding: 16, textAlign: 'center' },
  tag: {
    position: 'absolute',
    left: 8,
    bottom: 8,
    paddingVertical: 2,
    paddingHorizontal: 6,
    borderRadius: 6,
    backgroundColor: 'rgba(12,14,13,0.6)',
  },
  tagText: { fontFamily: f.bold, fontSize: 11, lineHeight: 14, color: c.onStage },
}));
