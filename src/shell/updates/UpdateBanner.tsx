/*
 * Draws the offer of an update over the app, as a card or as a small pill, depending on the phase
 * in the update store. A package that is ready gets the card first, and the pill once the prompt
 * was closed. Newer web code gets only the pill. Both call the same `installUpdate`, and a running
 * call hides both. The banner also starts the update store when it mounts, so it has to be mounted
 * for updates to be looked for from here.
 */
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { useCallHold } from '@/platform/media/callHold';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { Modal } from '@/ui/Modal';
import { fadeIn } from '@/ui/motion/entering';
import { MotionPressable, MotionView } from '@/ui/motion/Motion';
import { Pressy } from '@/ui/Pressy';
import { useRoomAtTop } from '@/ui/RoomAtTop';
import { closePrompt, installUpdate, startUpdates, useUpdateStore } from './updateStore';

const PILL_MARGIN = 6;
/**
 * Also the height that screens are asked to leave free. With the margin, that is 6 + 32 = 38.
 */
const PILL_HEIGHT = 32;

/**
 * Offers an update above every screen when it can be installed. Hidden during a call, because
 * installing would end the call.
 */
export function UpdateBanner() {
  const t = useT();
  const phase = useUpdateStore((state) => state.phase);
  const version = useUpdateStore((state) => state.offer?.version);
  const promptClosed = useUpdateStore((state) => state.promptClosed);
  const isInCall = useCallHold(({ speaker }) => speaker);
  // Runs once per mount, and what `startUpdates` returns becomes the cleanup. It stands above the
  // early returns, as hooks must, so updates also start while a call hides the banner.
  useEffect(() => startUpdates(), []);

  // Must come before the checks of the phase, because an update can become ready in the middle of
  // a call.
  if (isInCall) return null;
  if (phase === 'web') return <UpdatePill icon="refresh" label={t('updates.pillReload')} />;
  if (phase !== 'ready') return null;
  // The card comes back if `promptClosed` is reset while the phase is still ready.
  if (!promptClosed) return <ReadyCard />;
  return <UpdatePill icon="download" label={t('updates.pillInstall', { version })} />;
}

/**
 * Asks for its room at the top only while it is mounted, so hiding the banner also ends the
 * request. Its place is below the top inset: with an inset of 24, it starts at 30.
 */
function UpdatePill({ icon, label }: { icon: IconName; label: string }) {
  const { c } = useTheme();
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  useRoomAtTop('update', PILL_MARGIN + PILL_HEIGHT);
  return (
    <MotionView style={[styles.top, { top: top + PILL_MARGIN }, fadeIn]}>
      <Pressy aria-label={label} onPress={installUpdate} hitSlop={6} style={styles.pill}>
        <Icon name={icon} size={15} color={c.onAccent} />
        <Text numberOfLines={1} style={styles.pillLabel}>
          {label}
        </Text>
      </Pressy>
    </MotionView>
  );
}

/**
 * A separate window, so that the back key closes it and screen readers skip everything behind it.
 */
function ReadyCard() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  // If the store holds an error, it is shown above the buttons, which stay usable for another
  // attempt.
  const { offer, error } = useUpdateStore();
  // The later style wins, so the padding at the bottom is the inset plus 16, for example 34 + 16 =
  // 50. The dimmed area is a sibling drawn before the card, so a tap on the card doesn't close it.
  return (
    <Modal transparent onRequestClose={closePrompt} statusBarTranslucent navigationBarTranslucent>
      <View style={[styles.bottom, { paddingBottom: bottom + 16 }]}>
        <MotionPressable
          role="button"
          aria-label={t('updates.later')}
          onPress={closePrompt}
          style={[styles.dimmed, fadeIn]}
        />
        <MotionView role="alert" aria-live="assertive" style={[styles.card, fadeIn]}>
          <View style={styles.badge}>
            <Icon name="checkCircle" size={26} color={c.accentText} />
          </View>
          <Text role="heading" style={styles.title}>
            {t('updates.readyTitle', { version: offer?.version })}
          </Text>
          <Text style={styles.body}>{t('updates.readyBody')}</Text>
          {!!offer?.notes && (
            <Text numberOfLines={6} style={styles.notes}>
              {offer.notes}
            </Text>
          )}
          {error && <Text style={styles.error}>{error}</Text>}
          <Button label={t('updates.installNow')} onPress={installUpdate} />
          <Button label={t('updates.laterTop')} variant="ghost" onPress={closePrompt} />
        </MotionView>
      </View>
    </Modal>
  );
}

/**
 * The wrapper of the pill spans the whole width, and `box-none` lets touches beside the pill reach
 * the screen below.
 */
const useStyles = makeStyles((c, type, f) => ({
  top: {
    position: 'absolute',
    left: 0,
    right: 0,
    alignItems: 'center',
    pointerEvents: 'box-none',
  },
  pill: {
    maxWidth: 300,
    minHeight: PILL_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 7,
    paddingHorizontal: 14,
    borderRadius: 16,
    backgroundColor: c.accent,
  },
  pillLabel: { ...type.label, flexShrink: 1, fontFamily: f.semibold, color: c.onAccent },
  bottom: { flex: 1, alignItems: 'center', justifyContent: 'flex-end', padding: 16 },
  dimmed: { ...StyleSheet.absoluteFill, backgroundColor: c.overlay },
  card: {
    width: '100%',
    maxWidth: 480,
    gap: 10,
    padding: 22,
    borderRadius: 24,
    borderWidth: 1,
    borderColor: c.line,
    backgroundColor: c.panel,
  },
  badge: {
    width: 52,
    height: 52,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 26,
    backgroundColor: c.accentTint,
  },
  title: type.h3,
  body: type.bodyMuted,
  notes: type.caption,
  error: { ...type.caption, color: c.danger },
}));
