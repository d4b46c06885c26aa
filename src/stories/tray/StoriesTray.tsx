/*
 * Draws the strip of stories above the chats: a question card, then a horizontal list with the
 * person's own entry followed by the other authors. It uses the same `useStoryTray` data as the
 * full stories screen, so both show the authors in the same order. Entries share the `Entry` frame
 * and differ in their ring, their caption and what a press does. Nothing is drawn in demo mode or
 * without a signed-in user.
 */
import { router } from 'expo-router';
import type { ComponentProps } from 'react';
import { FlatList, Text, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Eyebrow } from '@/ui/Eyebrow';
import { Icon } from '@/ui/icons/Icon';
import { Pop } from '@/ui/motion/Pop';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { confirmToggleMute } from '../confirmToggleMute';
import { StoryRing } from '../StoryRing';
import { useStoriesStore } from '../storiesStore';
import { todaysPrompt } from '../storyTexts';
import { useStoriesLive } from '../useStoriesLive';
import type { StoryGroup } from './trayRules';
import { composeStory, playStoriesOf, useStoryTray } from './useStoryTray';

/** Shown above the chats: the question of the day, and a ring for everybody who has stories. */
export function StoriesTray() {
  const t = useT();
  const styles = useStyles();
  // Turns demo mode and a missing user into the same undefined value, so that the single check
  // below covers both. After it, `userId` is known to be a string for `OwnEntry`.
  const userId = useAuthStore(({ user, isDemo }) => (isDemo ? undefined : user?.id));
  const { mine, groups } = useStoryTray();
  useStoriesLive();
  // Has to come after all hooks. Returning before them would change the number of hooks when a
  // user signs in or out, which React doesn't allow.
  if (!userId) return null;

  return (
    <View style={styles.tray}>
      <View style={styles.titleLine}>
        <Eyebrow>{t('stories.title')}</Eyebrow>
        <Pressy role="link" hitSlop={12} onPress={() => router.navigate('/stories')}>
          <Text style={styles.link}>{t('stories.seeAll')}</Text>
        </Pressy>
      </View>
      <QuestionCard />
      <FlatList
        horizontal
        data={groups}
        keyExtractor={(group) => group.userId}
        renderItem={({ item, index }) => <AuthorEntry group={item} index={index} />}
        ListHeaderComponent={<OwnEntry userId={userId} hasStories={mine.length > 0} />}
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.entries}
      />
    </View>
  );
}

/**
 * Opens the composer with a `prompt` parameter, which `composeStory` doesn't pass. The parameter
 * is a string because it travels in the route.
 */
function QuestionCard() {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  // The label and the visible text are both worked out from this one value, so they can't name
  // different questions within a render.
  const now = useNow();
  return (
    <Pressy
      aria-label={`${t('stories.dailyAnswer')}, ${todaysPrompt(t, now)}`}
      onPress={() => router.navigate({ pathname: '/stories/new', params: { prompt: '1' } })}
      scaleTo={0.985}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      <Icon name="help" size={20} color={c.accentText} />
      <View style={styles.texts}>
        <Text style={styles.cardLabel}>{t('stories.dailyQuestion')}</Text>
        <Text numberOfLines={2} style={styles.question}>
          {todaysPrompt(t, now)}
        </Text>
      </View>
      <Text style={styles.link}>{t('stories.dailyAnswerShort')}</Text>
    </Pressy>
  );
}

/**
 * `hasNone` isn't simply the opposite of `hasStories`. Both are false while the stories are
 * loading or after a load error without own stories, and the entry then shows neither the add sign
 * nor the "add" label.
 */
function OwnEntry({ userId, hasStories }: { userId: string; hasStories: boolean }) {
  // Before the stories are loaded, it is unknown whether the person has any.
  const hasNone = useStoriesStore(({ loaded, error }) => loaded && !error) && !hasStories;
  const ownName = useAuthStore(({ user }) => user?.displayName);
  const t = useT();
  const { c } = useTheme();
  const { isWide } = useLayout();
  const label = t(hasNone ? 'stories.add' : 'stories.mine');

  // Takes the three cases in turn: own stories are played, a certain absence starts a new story,
  // and an unknown state leads to the stories screen, which shows the spinner or the error. So
  // after a failed load with an empty list, a tap doesn't pretend that the person has no stories.
  // A long press skips this choice and always composes.
  function open() {
    if (hasStories) playStoriesOf(userId);
    else if (hasNone) composeStory();
    else router.navigate('/stories');
  }

  return (
    <Entry caption={label} lines={2} aria-label={label} onPress={open} onLongPress={composeStory}>
      <StoryRing
        userId={userId}
        name={ownName || t('common.you')}
        state={hasStories ? 'seen' : 'none'}
        showAdd={hasNone}
        cutout={isWide ? c.panel : c.bg}
      />
    </Entry>
  );
}

/** Later entries appear together with this one, because they are out of sight at first. */
const LAST_DELAYED = 8;

/**
 * The caption is cut at the first space, so "First Second Third" becomes "First"; the `s` flag
 * lets the cut run across line breaks too. The delay grows with the position and then stays level:
 * 40 for index 0, 160 for index 3, and 360 from index 8 on. Without the limit, entries far to the
 * right would still be waiting when somebody scrolls to them.
 */
function AuthorEntry({ group, index }: { group: StoryGroup; index: number }) {
  const t = useT();
  const { userId, displayName, hasUnseen, muted } = group;
  // Holds the full name and the states that are otherwise shown only by the ring and the colours.
  // Conditions that don't apply leave `false` in the array, which `filter(Boolean)` removes before
  // the parts are joined with commas.
  const spoken = [displayName, hasUnseen && t('stories.unseen'), muted && t('channels.muted')];
  return (
    <Entry
      caption={displayName.replace(/ .*/s, '')}
      isFaint={muted}
      delay={40 + 40 * Math.min(index, LAST_DELAYED)}
      aria-label={spoken.filter(Boolean).join(', ')}
      onPress={() => playStoriesOf(userId)}
      onLongPress={() => confirmToggleMute(group)}
    >
      <StoryRing
        userId={userId}
        name={displayName}
        state={hasUnseen ? 'unseen' : 'seen'}
        muted={muted}
      />
    </Entry>
  );
}

/**
 * Takes over the props of `Pressy`, so that labels and press handlers go through without being
 * listed here.
 */
interface EntryProps extends ComponentProps<typeof Pressy> {
  caption: string;
  lines?: number;
  isFaint?: boolean;
  delay?: number;
}

/**
 * `press` is spread before `scaleTo` and `style`, so a caller can't override these two and the
 * entries keep the same width and press effect. The caption gets one line unless the caller asks
 * for more, as `OwnEntry` does for its longer label.
 */
function Entry({ caption, lines = 1, isFaint, delay, children, ...press }: EntryProps) {
  const styles = useStyles();
  return (
    <Pop delay={delay}>
      <Pressy {...press} scaleTo={0.94} style={styles.entry}>
        {children}
        <Text numberOfLines={lines} style={[styles.caption, isFaint && styles.faint]}>
          {caption}
        </Text>
      </Pressy>
    </Pop>
  );
}

const useStyles = makeStyles((c, type, f) => ({
  tray: { gap: 10 },
  titleLine: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 20,
  },
  link: { ...type.label, fontFamily: f.semibold, color: c.accentText },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: 20,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 16,
    borderWidth: 1,
    borderColor: c.accentTint2,
    backgroundColor: c.accentTint,
  },
  hovered: { backgroundColor: c.accentTint2 },
  texts: { flex: 1, minWidth: 0 },
  cardLabel: { ...type.small, color: c.muted },
  question: { ...type.bodyMuted, fontFamily: f.medium, color: c.text },
  entries: { paddingHorizontal: 12 },
  entry: {
    width: 76,
    alignItems: 'center',
    gap: 6,
    paddingTop: 4,
    borderRadius: 12,
    outlineOffset: -2,
  },
  caption: { ...type.caption, maxWidth: 72, textAlign: 'center', color: c.text },
  faint: { color: c.faint },
}));
