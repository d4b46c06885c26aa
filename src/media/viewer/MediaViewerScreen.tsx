/*
 * Draws the full-screen stage for the photo or video in the `useShownMedia` store. The screen
 * takes no props, so that store is its only source of media: when the entry is cleared, even while
 * the screen is open, `Nothing` takes its place. A tap on the media hides or shows both bars.
 */
import { StatusBar } from 'expo-status-bar';
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Picture } from '@/platform/media/Picture';
import { VideoPlayer } from '@/platform/media/VideoPlayer';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { goBackOr } from '@/ui/goBackOr';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn, zoomIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { useBackKey } from '@/ui/useBackKey';
import { useShownMedia } from './openViewer';
import { CaptionBar, TitleBar } from './ViewerBars';
import { Zoomable } from './Zoomable';

/** Shows a photo or video in full screen. */
export function MediaViewerScreen() {
  const t = useT();
  const styles = useStyles();
  const shown = useShownMedia((state) => state.shown);
  const [hasControls, setControls] = useState(true);
  const toggleControls = () => setControls(!hasControls);
  useBackKey(leave);
  // Runs only when the screen is removed. Without it, the last photo would stay in the store and
  // appear again if the screen were opened without a new one.
  useEffect(() => () => useShownMedia.setState({ shown: null }), []);

  // With null, all four values are undefined. Neither a photo nor a video is drawn then, but the
  // bars remain, and with them the way back.
  const { type, uri, caption, name } = shown ?? {};
  return (
    <View style={styles.stage}>
      <StatusBar style="light" />
      <Grain tone="light" opacity={0.05} />
      {type === 'image' && uri && (
        <Zoomable label={t('media.toggleControls')} onTap={toggleControls}>
          <MotionView
            accessible
            role="img"
            aria-label={caption || name || t('media.photo')}
            style={[StyleSheet.absoluteFill, zoomIn, lasting(260)]}
          >
            <Picture source={uri} fit="contain" />
          </MotionView>
        </Zoomable>
      )}
      {hasControls && <TitleBar shown={shown} onBack={leave} />}
      {/* The video is between the bars, because they would cover its controls. */}
      {type === 'video' && uri && (
        <VideoPlayer uri={uri} style={styles.video} onTap={toggleControls} />
      )}
      {!uri && <Nothing />}
      {hasControls && <CaptionBar caption={caption} />}
    </View>
  );
}

/**
 * Used by the back key and by the button in the title bar. It is declared outside the component,
 * so it is the same function at each render.
 */
const leave = () => goBackOr('/(tabs)/chats');

/** Shown if there is no photo or video, after a link from outside or a reload of the page. */
function Nothing() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  return (
    <MotionView style={[styles.nothing, fadeIn]}>
      <View style={styles.tile}>
        <Icon name="image" size={30} color={c.onStageMuted} />
      </View>
      <Text role="heading" style={styles.title}>
        {t('media.nothing')}
      </Text>
      <Text style={styles.text}>{t('media.nothingBody')}</Text>
    </MotionView>
  );
}

/**
 * `space-between` pushes the bars to opposite edges. A photo fills the whole stage behind them,
 * because it is positioned absolutely and drawn first, while a video takes the height between them
 * with `flex: 1`.
 */
const useStyles = makeStyles((c, type) => ({
  stage: { flex: 1, justifyContent: 'space-between', backgroundColor: c.stage },
  video: { flex: 1, width: '100%' },
  nothing: { alignItems: 'center', gap: 10, padding: 32 },
  tile: {
    width: 72,
    height: 72,
    alignItems: 'center',
    justifyContent: 'center',
    marginBottom: 6,
    borderRadius: 22,
    backgroundColor: 'rgba(237,231,217,0.1)',
  },
  title: { ...type.h3, textAlign: 'center', color: c.onStage },
  text: { ...type.bodyMuted, maxWidth: 320, textAlign: 'center', color: c.onStageMuted },
}));
