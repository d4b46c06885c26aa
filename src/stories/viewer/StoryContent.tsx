/*
 * Shows the content of one story and tells the viewer how long to keep it on screen. A story
 * without a payload becomes a failure notice, a text is drawn directly, and a photo or video is
 * first downloaded. Each of these ways ends in `onReady`: texts and failures call it on mounting,
 * media once it can be shown. Until then no duration is known, so waiting for a download doesn't
 * use up the story's time.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { BareVideo } from '@/platform/media/BareVideo';
import { Picture } from '@/platform/media/Picture';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Grain } from '@/ui/brand/Grain';
import { Icon } from '@/ui/icons/Icon';
import { Spinner } from '@/ui/Spinner';
import { useStoryTextStyle } from '../storyFont';
import { downloadStoryMedia } from '../storyMedia';
import type { StoryFont, StoryMediaRef } from '../storyPayload';
import type { StoryRecord } from '../storyRecord';
import { FAILED_STORY_MS, PHOTO_STORY_MS, TEXT_STORY_MS, videoStoryMs } from './viewerMachine';

interface Timed {
  /**
   * Called when the story can be shown or has failed to load, with the time for which to show it.
   */
  onReady: (durationMs: number) => void;
}

/** Needs a `key` that changes with each story. */
export function StoryContent({
  story: { id, payload, error },
  paused,
  onReady,
}: Timed & { story: StoryRecord; paused: boolean }) {
  const t = useT();
  const tx = useTx();
  // Has to come first, because the branches below read `payload`. An error stored with the story
  // is preferred to the general message.
  if (!payload)
    return <Failure text={error ? tx(error) : t('stories.decryptFailed')} onReady={onReady} />;
  if (payload.kind === 'text') return <TextStoryCanvas {...payload} onReady={onReady} />;
  // With texts dealt with above, the kind is narrowed to image or video, both of which carry
  // `media`. `paused` matters to the video alone.
  const { kind, media } = payload;
  return (
    <StoryMediaView storyId={id} kind={kind} media={media} paused={paused} onReady={onReady} />
  );
}

interface TextStoryCanvasProps extends Timed {
  text: string;
  bg: string;
  font: StoryFont;
  prompt?: string;
}

/** Shrinks long texts until they fit, because a story can't be scrolled. */
function TextStoryCanvas({ text, bg, font, prompt, onReady }: TextStoryCanvasProps) {
  const styles = useStyles();
  // Both heights start at 0, which means not measured yet.
  const [roomHeight, setRoomHeight] = useState(0);
  const [textHeight, setTextHeight] = useState(0);
  // A text of 500 in a room of 400 gets a scale of 0.8, while one of 300 keeps 1, so short texts
  // are never enlarged. A transform doesn't change the layout, so the shrunken text isn't measured
  // again and the scale can't feed back into itself.
  const scale = roomHeight > 0 && textHeight > roomHeight ? roomHeight / textHeight : 1;
  // Doesn't wait for the measuring, since the text is there from the first render. The prompt
  // isn't drawn here either; it only moves the room for the text down.
  useReadyAtOnce(onReady, TEXT_STORY_MS);
  return (
    <View style={[styles.middle, { backgroundColor: bg }]}>
      <Grain tone="light" opacity={0.09} />
      <View
        onLayout={({ nativeEvent }) => setRoomHeight(nativeEvent.layout.height)}
        style={[styles.room, !!prompt && styles.underPrompt]}
      >
        <Text
          onLayout={({ nativeEvent }) => setTextHeight(nativeEvent.layout.height)}
          style={[useStoryTextStyle(text, font), styles.words, { transform: [{ scale }] }]}
        >
          {text}
        </Text>
      </View>
    </View>
  );
}

interface StoryMediaViewProps extends Timed {
  storyId: string;
  kind: 'image' | 'video';
  media: StoryMediaRef;
  paused: boolean;
}

function StoryMediaView({ storyId, kind, media, paused, onReady }: StoryMediaViewProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // One object for the result: empty while downloading, then either an address or a failure. It is
  // replaced as a whole, so a player error that comes later also removes the address.
  const [{ uri, failure }, setOutcome] = useState<{ uri?: string; failure?: string }>({});

  // A rejected download is handled in the same `then` and becomes a notice, so the viewer gets a
  // duration in that case as well.
  useEffect(() => {
    downloadStoryMedia(storyId, media).then(
      (address) => setOutcome({ uri: address }),
      (error) => setOutcome({ failure: friendlyError(error, t('stories.loadFailed')) }),
    );
  }, [storyId, media, t]);

  // Checked before the address, so a picture or video that can't be played gives way to the
  // notice. `Failure` then calls `onReady` itself; for a video that fails after reporting its
  // length, that is a second call with a new duration.
  if (failure) return <Failure text={failure} onReady={onReady} />;
  if (!uri)
    return (
      <View style={styles.middle}>
        <Spinner color={c.onStage} />
        <Text style={styles.notice}>{t('stories.decrypting')}</Text>
      </View>
    );
  // The length reported by the player comes first. If it is 0 or not a number, the length in the
  // payload is used, and 0 if that is missing too: a report of 0 with a `durationMs` of 9000
  // passes 9000 to `videoStoryMs`.
  if (kind === 'video')
    return (
      <BareVideo
        uri={uri}
        paused={paused}
        onReady={(lengthMs) => onReady(videoStoryMs(lengthMs || (media.durationMs ?? 0)))}
        onError={() => setOutcome({ failure: t('stories.loadFailed') })}
      />
    );
  return (
    <Picture
      source={uri}
      fit="contain"
      onLoad={() => onReady(PHOTO_STORY_MS)}
      onError={() => setOutcome({ failure: t('stories.photoFailed') })}
    />
  );
}

/**
 * A failed story also reports a duration, because the viewer would otherwise wait for it without
 * end.
 */
function Failure({ text, onReady }: Timed & { text: string }) {
  const { c } = useTheme();
  const styles = useStyles();
  useReadyAtOnce(onReady, FAILED_STORY_MS);
  return (
    <View style={styles.middle}>
      <Icon name="lock" size={30} color={c.onStageMuted} />
      <Text style={styles.notice}>{text}</Text>
    </View>
  );
}

/**
 * Reports after mounting, and again only if the duration changes. The effect event keeps `onReady`
 * out of the dependencies, so a parent that passes a new function on each render doesn't trigger
 * another report.
 */
function useReadyAtOnce(onReady: Timed['onReady'], durationMs: number) {
  const tell = useEffectEvent(onReady);
  useEffect(() => tell(durationMs), [durationMs]);
}

const useStyles = makeStyles((c, type) => ({
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    padding: 28,
  },
  /** The margins keep the text clear of the author above and the reply field below. */
  room: { flex: 1, alignSelf: 'stretch', justifyContent: 'center', marginVertical: 80 },
  underPrompt: { marginTop: 160 },
  // Positioned absolutely, so that `onLayout` reports the height of the text and not of its
  // container.
  words: { position: 'absolute', left: 0, right: 0 },
  notice: { ...type.bodyMuted, textAlign: 'center', color: c.onStageMuted },
}));
