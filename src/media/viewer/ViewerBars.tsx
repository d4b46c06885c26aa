/*
 * Draws the two bars of the media viewer, one at the top with the title and the buttons, one at
 * the bottom with the caption. Each slides in from its own edge and adds the safe-area inset to
 * its padding. The share button hands the attachment to `mediaRepository`, and a failure there
 * ends in a dialog.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { friendlyError } from '@/core/backend';
import type { MessageMedia } from '@/core/storage/messageRecord';
import { t as translate, useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { notify } from '@/ui/dialogs';
import { IconButton } from '@/ui/IconButton';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { cubicOut } from '@/ui/motion/curves';
import { animation, MotionView } from '@/ui/motion/Motion';
import { useLayout } from '@/ui/useLayout';
import { extensionFor } from '../mediaCache';
import { mediaRepository } from '../mediaRepository';
import type { ShownMedia } from './openViewer';

/**
 * `shown` is null if there is nothing to show. The bar then keeps its back button but has no share
 * button.
 */
interface TitleBarProps {
  shown: ShownMedia | null;
  onBack: () => void;
}

/** Shows who sent the photo or video and when, with buttons to go back and to share it. */
export function TitleBar({ shown, onBack }: TitleBarProps) {
  // Without a name, the heading is the text for a video or, in all other cases, for a photo, even
  // if `shown` is null.
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top } = useSafeAreaInsets();
  return (
    <MotionView style={[styles.top, { paddingTop: top + 10 }, slideFrom(-24)]}>
      <IconButton icon="back" label={t('common.back')} variant="glass" onPress={onBack} />
      <View style={[styles.names, !isWide && styles.centred]}>
        <Text role="heading" numberOfLines={1} style={styles.name}>
          {shown?.name || t(shown?.type === 'video' ? 'media.video' : 'media.photo')}
        </Text>
        {shown?.date && <Text style={styles.small}>{shown.date}</Text>}
        <Fact icon="lock">{t('media.decrypted')}</Fact>
      </View>
      {shown ? (
        <IconButton
          icon="share"
          label={t('media.share')}
          variant="glass"
          onPress={() => share(shown.media)}
        />
      ) : (
        <View style={styles.noButton} />
      )}
    </MotionView>
  );
}

/** Shows the caption, and that the file is encrypted. */
export function CaptionBar({ caption }: { caption?: string }) {
  const t = useT();
  const styles = useStyles();
  // The inset is part of the padding, so the dark band reaches the edge of the screen while the
  // text stays clear of the system's own area.
  const { bottom } = useSafeAreaInsets();
  return (
    <MotionView style={[styles.bottom, { paddingBottom: bottom + 18 }, slideFrom(24)]}>
      {!!caption && <Text style={styles.caption}>{caption}</Text>}
      <Fact icon="shieldCheck">{t('media.cipherNote')}</Fact>
    </MotionView>
  );
}

function Fact({ icon, children }: { icon: IconName; children: ReactNode }) {
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={13} color={ON_STAGE_GREEN} />
      <Text style={[styles.small, { color: c.onStageMuted }]}>{children}</Text>
    </View>
  );
}

async function share(media: MessageMedia) {
  // Only a missing name is replaced. For the id "0123456789" the new name is "01234567", a dot and
  // the extension.
  const fileName = media.fileName ?? `${media.mediaId.slice(0, 8)}.${extensionFor(media)}`;
  try {
    // Awaited so that a rejection reaches the `catch`. The button doesn't wait for `share`, so
    // nothing else would handle it.
    await mediaRepository.openDocument({ ...media, fileName });
  } catch (error) {
    // Uses the plain `translate`, because the hook `useT` may only be called while a component
    // renders.
    const body = friendlyError(error, translate('media.shareUnavailableBody'));
    notify(translate('media.shareUnavailable'), body);
  }
}

/**
 * A negative distance starts above the final place and a positive one below it, so -24 moves the
 * title bar down and 24 moves the caption bar up.
 */
const slideFrom = (distance: number) =>
  animation(
    {
      from: { opacity: 0, transform: `translateY(${distance}px)` },
      to: { opacity: 1, transform: 'translateY(0)' },
    },
    { duration: 220, curve: cubicOut },
  );

const ON_STAGE_GREEN = '#86C09F';
/**
 * Slightly transparent, so a photo behind the bars still shows through a little.
 */
const BAND = 'rgba(12,14,13,0.82)';

/**
 * `noButton` holds 44 px open where the share button would be, so the names don't spread into that
 * space and centred names don't move to the right.
 */
const useStyles = makeStyles((c, type, f) => ({
  top: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingBottom: 12,
    backgroundColor: BAND,
  },
  names: { flex: 1, gap: 1 },
  centred: { alignItems: 'center' },
  name: { ...type.name, fontFamily: f.semibold, color: c.onStage },
  small: { ...type.small, color: c.onStageMuted },
  fact: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  noButton: { width: 44 },
  bottom: {
    alignItems: 'center',
    gap: 10,
    paddingTop: 16,
    paddingHorizontal: 20,
    backgroundColor: BAND,
  },
  caption: { ...type.body, maxWidth: 720, textAlign: 'center', color: c.onStage },
}));
