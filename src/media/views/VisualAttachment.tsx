/*
 * Draws a photo or video as layers: the small preview at the back, the loaded photo over it, and
 * the state on top. `useDecryptedMedia` holds the address, the progress and the error, and may
 * start a download by itself. A tap looks in the cache first, downloads if nothing is there, and
 * gives the address to the full-screen viewer. Videos aren't played here, and only their preview
 * is drawn.
 */
import { useEffect, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { mediaRepository } from '../mediaRepository';
import { formatDuration } from '../playback';
import { AUTO_DOWNLOAD_MAX_BYTES, formatBytes } from '../uploadLimit';
import { openViewer } from '../viewer/openViewer';
import type { AttachmentProps } from './attachmentProps';
import { bubbleSize } from './bubbleSize';
import { Badge, onPicture, ProgressBadge } from './ProgressBadge';
import { useDecryptedMedia } from './useDecryptedMedia';

/** A photo or video in its message. A tap downloads it if necessary, and opens it. */
export function VisualAttachment(props: AttachmentProps) {
  const { media, caption, isOwn, scale = 1, viewerName, viewerDate, onLongPress } = props;
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const wantsPhotos = useChatPrefsStore((state) => state.autoDownloadPhotos);
  const isVideo = props.type === 'video';
  // A file of exactly the limit still counts as small.
  const isSmall = media.size <= AUTO_DOWNLOAD_MAX_BYTES;
  // A small photo loads by itself if it is the person's own, whatever the setting says, or if the
  // setting allows it. A video waits for a tap.
  const { uri, progress, error, load } = useDecryptedMedia(
    media,
    !isVideo && isSmall && (isOwn || wantsPhotos),
  );

  // A ref, because `open` has to read the current value after its wait. State would still have the
  // value from the drawing in which the tap happened.
  const isShown = useRef(false);
  useEffect(() => {
    // Set here and not as the initial value, because React's strict mode runs the cleanup and then
    // the effect again, and the value has to be true afterwards.
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  async function open() {
    // The cache may have been cleared since the photo was shown.
    const address = mediaRepository.findCached(media) ?? (await load());
    // Don't open the photo if the chat was closed during the download.
    if (!address || !isShown.current) return;
    const type = isVideo ? 'video' : 'image';
    // Passes the address that was just found and not `uri`, which may still be null in this
    // drawing or belong to a file that is no longer in the cache.
    openViewer({ type, uri: address, media, caption, name: viewerName, date: viewerDate });
  }

  const { width, height } = bubbleSize(media.width, media.height);
  // A photo of 3000 by 4000 pixels gives 225 by 300, and a scale of 1.5 makes that 338 by 450.
  const frame = { width: Math.round(width * scale), height: Math.round(height * scale) };
  const size = formatBytes(media.size);
  // For a video, `uri` only changes the blur and the icon, and isn't drawn as a picture.
  const photo = isVideo ? null : uri;
  // JPEGs are never animated or transparent, so the preview can stay behind them.
  const isJpeg = media.mimeType === 'image/jpeg';
  // Later children lie over earlier ones, so the order matters. A JPEG fades in over its preview,
  // while other formats replace it. Nothing covers the preview of a video, so once the video is
  // here it gets the light blur of `smooth`.
  return (
    <Pressy
      onPress={open}
      onLongPress={onLongPress}
      delayLongPress={280}
      aria-label={t(isVideo ? 'thread.playVideo' : 'thread.openPhoto')}
      aria-busy={progress !== null}
      scaleTo={0.985}
      style={[styles.frame, frame]}
    >
      {!!media.thumb && !(photo && !isJpeg) && (
        <View style={isVideo && uri ? styles.smooth : styles.blurred}>
          <Picture
            source={`data:image/jpeg;base64,${media.thumb}`}
            fit="cover"
            blurred={!(isVideo && uri)}
          />
        </View>
      )}
      {photo && (
        <MotionView style={[StyleSheet.absoluteFill, fadeIn, lasting(260)]}>
          <Picture source={photo} fit="cover" shownWidth={isJpeg ? frame.width : undefined} />
        </MotionView>
      )}

      <View style={styles.centre}>
        <State
          isVideo={isVideo}
          isHere={uri !== null}
          size={size}
          progress={progress}
          error={error}
        />
      </View>

      {isVideo && (
        <View style={styles.corner}>
          <Icon name="video" size={13} color={c.onStage} />
          <Text style={styles.cornerText}>
            {[media.durationMs && formatDuration(media.durationMs), size]
              .filter(Boolean)
              .join(' · ')}
          </Text>
        </View>
      )}
    </Pressy>
  );
}

interface StateProps {
  isVideo: boolean;
  /** Whether the file is on this device. */
  isHere: boolean;
  size: string;
  /**
   * From 0 to 1 during a download, otherwise null.
   */
  progress: number | null;
  error: string | null;
}

/** Shows what a tap does, or the progress of a download. */
function State({ isVideo, isHere, size, progress, error }: StateProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // The order of these checks decides what is shown. Progress is compared with null, because a
  // download that has just started is at 0.
  if (progress !== null) return <ProgressBadge progress={progress} />;
  // Comes before the check for the file, so a photo that is still drawn also offers a retry if
  // downloading it again failed.
  if (error)
    return (
      <Badge label={t('thread.tapRetry')}>
        <Icon name="refresh" size={16} color={c.onStage} />
      </Badge>
    );
  // A video keeps its disc even when it is on this device, because its preview alone looks like a
  // photo.
  if (isVideo)
    return (
      <View style={styles.disc}>
        <Icon name={isHere ? 'play' : 'download'} size={22} color={DISC_INK} />
      </View>
    );
  // A loaded photo needs no label, since a tap just opens it.
  if (isHere) return null;
  return (
    <Badge label={size}>
      <Icon name="download" size={16} color={c.onStage} />
    </Badge>
  );
}

/**
 * The same in every theme, because the light ground of `disc` is fixed too.
 */
const DISC_INK = '#14231E';

/**
 * `frame` hides what extends beyond it. Without that, the enlarged previews would stick out by 16
 * or 4 on each side, and the corners wouldn't be round.
 */
const useStyles = makeStyles((c, type) => ({
  frame: {
    maxWidth: '100%',
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: c.field,
  },
  // Larger than the frame, because the blurred edges would be transparent.
  blurred: { position: 'absolute', inset: -16 },
  // Blurred a little, because the preview is so small that its pixels would be visible.
  smooth: { position: 'absolute', inset: -4, filter: 'blur(2px)' },
  centre: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disc: {
    width: 50,
    height: 50,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 25,
    backgroundColor: 'rgba(237,231,217,0.92)',
  },
  corner: {
    ...onPicture,
    position: 'absolute',
    left: 8,
    bottom: 8,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingVertical: 3,
    paddingHorizontal: 8,
    borderRadius: 10,
  },
  cornerText: { ...type.small, color: c.onStage },
}));
