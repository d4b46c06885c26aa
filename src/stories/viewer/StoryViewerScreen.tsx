/*
 * Waits until the stories are loaded and then plays them, on the whole screen or, in a wide
 * layout, in a centred 9:16 card. `usePlayback` holds the state. Touches, keys, the back key and
 * the buttons all end in `move` or `pause`, which dispatch to it, and the new state decides which
 * story, bars and bottom bar are drawn. Time starts to count only after the content has reported
 * its duration through `onReady`.
 */
import { useLocalSearchParams } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { type ComponentRef, useEffect, useRef, useState } from 'react';
import { Keyboard, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useKnownPeople } from '@/contacts/useKnownPeople';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { HighlightedText } from '@/messages/search/HighlightedText';
import { makeStyles } from '@/theme/ThemeProvider';
import { Spinner } from '@/ui/Spinner';
import { Spoken } from '@/ui/Spoken';
import { useBackKey } from '@/ui/useBackKey';
import { useKeyboardOverlap } from '@/ui/useKeyboardOverlap';
import { useLayout } from '@/ui/useLayout';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { useStoriesLive } from '../useStoriesLive';
import { OwnerBar } from './OwnerBar';
import { ReplyBar } from './ReplyBar';
import { Shade } from './Shade';
import { StoryContent } from './StoryContent';
import { StoryHeader, StoryProgressBars } from './StoryHeader';
import { StoryStage } from './StoryStage';
import { FAINT_INK, INK, SHADE, STAGE } from './stageColours';
import { usePlayback } from './usePlayback';
import { useStoryKeys } from './useStoryKeys';
import { isPaused, type PauseReason, progressAt } from './viewerMachine';
import type { Move } from './viewerRules';

/**
 * Width limit of the card in a wide layout.
 */
const MAX_CARD_WIDTH = 460;
/**
 * How long the message after a reply stays visible.
 */
const TOAST_MS = 1600;

/** Plays the stories of one author, and then those of the next authors in the tray. */
export function StoryViewerScreen() {
  const styles = useStyles();
  // Without the parameter the id is an empty string, so the viewer below gets a string in either
  // case.
  const { userId = '' } = useLocalSearchParams<{ userId?: string }>();
  const { isWide, width, height } = useLayout();
  // In a wide layout the backdrop is padded by this inset and the viewer gets 0. Otherwise the
  // viewer fills the screen and moves its own header down, so the inset is applied once.
  const { top } = useSafeAreaInsets();
  // `StoryViewer` must not mount earlier: `usePlayback` builds its list of stories once, at the
  // start, and an empty list counts as closed.
  const loaded = useStoriesStore((state) => state.loaded);
  useStoriesLive();

  // The widest 9:16 card that fits the height, with 32 points to spare. A height of 700 without an
  // inset gives 668 * 9 / 16 = 375.75, while a height of 900 would give 488.25 and is cut to 460.
  const cardWidth = Math.min(MAX_CARD_WIDTH, ((height - top - 32) * 9) / 16);
  const card = [styles.card, { width: cardWidth, height: (cardWidth * 16) / 9 }];
  return (
    <View style={[styles.backdrop, isWide && { paddingTop: top }]}>
      <StatusBar hidden style="light" />
      {loaded ? (
        <View style={isWide ? card : styles.whole}>
          <StoryViewer
            key={userId}
            startUserId={userId}
            width={isWide ? cardWidth : width}
            top={isWide ? 0 : top}
          />
        </View>
      ) : (
        <Spinner color={INK} />
      )}
    </View>
  );
}

/**
 * The viewer is keyed by `startUserId`, so another author in the route starts a new playback.
 */
interface StoryViewerProps {
  startUserId: string;
  /**
   * Width of the area that is really drawn, which is the card's in a wide layout. `StoryStage`
   * divides by it to find out where a touch began.
   */
  width: number;
  /** Height of the system bar that covers the upper edge. */
  top: number;
}

function StoryViewer({ startUserId, width, top }: StoryViewerProps) {
  const t = useT();
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  // Lets the keyboard overlap be measured against the viewer, which in a card does not reach the
  // window's edge.
  const frame = useRef<ComponentRef<typeof View>>(null);
  // While the keyboard covers part of the viewer, the bottom bar is raised by this overlap. When
  // it is 0, the bottom inset is used instead.
  const overlap = useKeyboardOverlap(frame);
  const markSeen = useStoriesStore((store) => store.markSeen);
  const { state, dispatch, story } = usePlayback(startUserId);
  const [toast, showToast] = useToast();
  /**
   * Part of the story's `key`. Going back from the first story restarts it, and this also restarts
   * its video.
   */
  const [round, setRound] = useState(0);
  const paused = isPaused(state);
  // Being paused by `reply` is the only record that the person is typing, so there is no second
  // flag to keep in step.
  const isReplying = state.pausedBy.includes('reply');

  // Makes a handler for one reason. The reasons are independent: closing a dialog removes `sheet`,
  // but the story stays paused while `hold` or `reply` remains.
  const pause = (reason: PauseReason) => (isOn: boolean) =>
    dispatch({ type: isOn ? 'PAUSE' : 'RESUME', reason });

  function move(type: Move) {
    // On the very first story the reducer only sets the elapsed time to 0 and the id stays the
    // same, so without a new round the content would not be mounted again. The known duration is
    // kept, and the second `READY` is ignored.
    if (type === 'PREV') setRound((earlier) => earlier + 1);
    dispatch({ type });
  }

  useStoryKeys(move, pause('hold'));
  // The first press while replying only hides the keyboard, and the next one closes the viewer.
  useBackKey(() => (isReplying ? Keyboard.dismiss() : move('CLOSE')));
  // Nothing is left to draw once the viewer has closed or the story has gone from the store. This
  // has to come after all hooks, because their number must not change between renders.
  if (!story) return null;

  // Runs when the content reports its duration, so a story is marked as seen once it can be shown
  // and not when it is merely next in line.
  function play(shown: StoryRecord, durationMs: number) {
    dispatch({ type: 'READY', storyId: shown.id, durationMs });
    markSeen(shown);
  }

  const { payload } = story;
  // A text story gets no caption box. A story without a payload has no caption either.
  const caption = payload?.kind === 'text' ? undefined : payload?.caption;
  // The keys decide what survives a change of story. The content and the owner's bar start afresh
  // with each story, while the reply bar is keyed by author and keeps its state between stories of
  // the same person.
  return (
    <View ref={frame} collapsable={false} style={styles.whole}>
      <StoryStage width={width} isTyping={isReplying} onMove={move} onHold={pause('hold')}>
        <StoryContent
          key={`${story.id} ${round}`}
          story={story}
          paused={paused}
          onReady={(durationMs) => play(story, durationMs)}
        />
      </StoryStage>
      <Shade edge="top" />
      <Shade edge="bottom" />

      <View style={[styles.top, { paddingTop: top + 10 }]}>
        <StoryProgressBars
          fills={state.groups[state.group]?.map((_, index) => progressAt(state, index)) ?? []}
        />
        <StoryHeader
          story={story}
          paused={paused}
          onCover={pause('sheet')}
          onClose={() => move('CLOSE')}
        />
        {!!payload?.prompt && (
          <View style={styles.box}>
            <Text style={styles.note}>{t('stories.dailyQuestion')}</Text>
            <Text style={styles.words}>{payload.prompt}</Text>
          </View>
        )}
      </View>

      <View style={[styles.bottom, { paddingBottom: (overlap || bottom) + 12 }]}>
        {!!toast && (
          <Spoken role="status" style={styles.box}>
            <Text style={styles.words}>{toast}</Text>
          </Spoken>
        )}
        {!!caption && <Caption text={caption} />}
        {story.isOwn && <OwnerBar key={story.id} story={story} onCover={pause('sheet')} />}
        {!story.isOwn && story.allowReplies && (
          <ReplyBar
            key={story.authorId}
            story={story}
            isReplying={isReplying}
            onReplying={pause('reply')}
            onSent={showToast}
          />
        )}
        {!story.isOwn && !story.allowReplies && (
          <Text style={styles.note}>{t('stories.repliesOff')}</Text>
        )}
      </View>
    </View>
  );
}

/**
 * Underlines mentions in a caption. The person's own name is added to those of the known people,
 * so that mentions of them stand out too.
 */
function Caption({ text }: { text: string }) {
  const styles = useStyles();
  const ownName = useAuthStore(({ user }) => user?.displayName ?? '');
  const names = useKnownPeople().map(({ displayName }) => displayName);
  return (
    <View style={styles.box}>
      <HighlightedText
        text={text}
        mentions={[ownName, ...names]}
        style={styles.words}
        highlightStyle={styles.mention}
      />
    </View>
  );
}

function useToast() {
  // An object, so that showing the same text again restarts the timer.
  const [toast, setToast] = useState<{ text: string } | null>(null);
  // Each new toast first clears the timer of the one before, so an older timer cannot hide a newer
  // message early. Unmounting clears it as well.
  useEffect(() => {
    const timer = toast ? setTimeout(() => setToast(null), TOAST_MS) : undefined;
    return () => clearTimeout(timer);
  }, [toast]);
  // The text is undefined when no toast is shown.
  return [toast?.text, (text: string) => setToast({ text })] as const;
}

/**
 * Shared by the top and bottom areas. `box-none` lets touches in their gaps reach the stage below,
 * so taps and swipes work there too.
 */
const OVERLAY = {
  position: 'absolute',
  left: 0,
  right: 0,
  gap: 10,
  paddingHorizontal: 12,
  pointerEvents: 'box-none',
} as const;

const useStyles = makeStyles((_c, type) => ({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', backgroundColor: STAGE },
  whole: { flex: 1, alignSelf: 'stretch', overflow: 'hidden' },
  card: {
    overflow: 'hidden',
    borderRadius: 22,
    borderWidth: 1,
    borderColor: 'rgba(255,255,255,0.12)',
  },
  top: { ...OVERLAY, top: 0 },
  bottom: { ...OVERLAY, bottom: 0 },
  box: {
    alignSelf: 'center',
    maxWidth: '100%',
    gap: 2,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderRadius: 16,
    backgroundColor: SHADE,
    pointerEvents: 'none',
  },
  words: { ...type.body, textAlign: 'center', color: INK },
  mention: { color: INK, textDecorationLine: 'underline' },
  note: { ...type.caption, textAlign: 'center', color: FAINT_INK },
}));
