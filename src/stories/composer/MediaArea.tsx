/*
 * Switches between a preview of the chosen media and an empty state with buttons for the library
 * and the camera. The chosen media belongs to the parent: picking and removing only report through
 * onChange, and the view changes when the new media prop arrives.
 */
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { mediaCache } from '@/media/mediaCache';
import { LoopingVideo } from '@/platform/media/LoopingVideo';
import type { PickSource } from '@/platform/media/mediaPicker';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { orTell } from '@/ui/orTell';
import { type PickedStoryMedia, pickStoryMedia } from '../storyMedia';
import { SHADE, STAGE } from '../viewer/stageColours';

interface MediaAreaProps {
  media: PickedStoryMedia | null;
  /**
   * Receives null when the media is removed.
   */
  onChange: (media: PickedStoryMedia | null) => void;
  disabled: boolean;
}

/** Shows the photo or video of a new story, or the two buttons to get one. */
export function MediaArea({ media, onChange, disabled }: MediaAreaProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();

  // If nothing was picked, onChange isn't called and the current media stays. The call to onChange
  // is part of the promise given to orTell, so an error thrown there is handled like a failed
  // pick.
  function pick(source: PickSource) {
    const picking = pickStoryMedia(source).then((picked) => picked && onChange(picked));
    return orTell('stories.cantUse', picking, t('stories.tryAnother'));
  }

  // The uri is needed to drop the scratch copy, so this comes before the parent is told to forget
  // the media. The cleanup isn't awaited and doesn't delay the change.
  function remove() {
    if (media) void mediaCache.dropScratch(media.uri);
    onChange(null);
  }

  // Both kinds use "contain", which shows the whole picture and leaves STAGE visible around it if
  // the proportions differ.
  if (media)
    return (
      <View style={styles.preview}>
        {media.kind === 'video' ? (
          <LoopingVideo uri={media.uri} fit="contain" />
        ) : (
          <Picture source={media.uri} fit="contain" />
        )}
        <IconButton
          icon="close"
          label={t('channels.removePhoto')}
          variant="glass"
          size={38}
          disabled={disabled}
          onPress={remove}
          style={styles.remove}
        />
      </View>
    );

  return (
    <View style={styles.empty}>
      <Icon name="image" size={36} color={c.accentText} />
      <Text style={styles.hint}>{t('stories.mediaHint')}</Text>
      <View style={styles.ways}>
        <Button
          label={t('stories.library')}
          icon="image"
          size="md"
          onPress={() => pick('library')}
        />
        <Button
          label={t('thread.camera')}
          icon="camera"
          size="md"
          variant="secondary"
          onPress={() => pick('camera')}
        />
      </View>
    </View>
  );
}

/**
 * The two buttons wrap onto separate lines where the width is too small for both.
 */
const useStyles = makeStyles((c, type) => ({
  preview: { flex: 1, backgroundColor: STAGE },
  remove: { position: 'absolute', top: 12, right: 12, backgroundColor: SHADE },
  empty: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 14,
    padding: 20,
    backgroundColor: c.raised,
  },
  hint: { ...type.bodyMuted, textAlign: 'center' },
  ways: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: 10 },
}));
