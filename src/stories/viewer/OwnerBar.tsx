/*
 * Shows the buttons under an own story: views, edit and delete. One `open` value says which sheet
 * or dialog lies over the story, and an effect reports each change to the parent through
 * `onCover`. Deleting goes through the same value, although its dialog is drawn by `confirmAction`
 * and not here.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { confirmAction } from '@/ui/confirmAction';
import { Icon, type IconName } from '@/ui/icons/Icon';
import { orTell } from '@/ui/orTell';
import { Pressy } from '@/ui/Pressy';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { StoryEditSheet } from './StoryEditSheet';
import { INK, LINE, SHADE } from './stageColours';
import { ViewersSheet } from './ViewersSheet';

interface OwnerBarProps {
  story: StoryRecord;
  /** Called when a sheet or dialog opens over the story, and when it closes. */
  onCover: (isCovered: boolean) => void;
}

/**
 * The buttons below one of the person's own stories. Needs the story's id as its `key`, so that an
 * open sheet never changes to another story.
 */
export function OwnerBar({ story, onCover }: OwnerBarProps) {
  const t = useT();
  const styles = useStyles();
  // A story without an entry in the store shows as 0 views.
  const count = useStoriesStore(({ viewCounts }) => viewCounts[story.id] ?? 0);
  const deleteStory = useStoriesStore((state) => state.deleteStory);
  // A single value instead of three flags, so two sheets can't be open at once. `'delete'` renders
  // nothing below; it exists so that the story counts as covered while the question is asked.
  const [open, setOpen] = useState<'viewers' | 'settings' | 'delete' | null>(null);
  const close = () => setOpen(null);

  // Lets the effect call the latest `onCover` without depending on it. As a dependency, a new
  // function from the parent's render would run the cleanup and report false and then true while
  // the sheet stays open.
  const cover = useEffectEvent(onCover);
  useEffect(() => {
    if (!open) return;
    cover(true);
    // The cleanup runs on closing and also on unmounting. So if the bar disappears with its
    // deleted story while `open` is still set, the parent still hears that nothing covers the
    // story any more.
    return () => cover(false);
  }, [open]);

  // `open` is set before the question appears and reset after both awaits, so the story stays
  // covered while the person decides and while the deletion runs. A refusal skips the deletion and
  // goes straight to `close`.
  async function askToDelete() {
    setOpen('delete');
    const [title, body] = [t('stories.deleteTitle'), t('stories.deleteBody')];
    if (await confirmAction(title, body, t('common.delete'), true))
      await orTell('thread.deleteFailed', deleteStory(story.id), t('stories.tryAgain'));
    close();
  }

  return (
    <View style={styles.bar}>
      <BarButton
        icon="eye"
        text={String(count)}
        label={t('stories.viewedBy', { count })}
        onPress={() => setOpen('viewers')}
      />
      <BarButton
        icon="edit"
        text={t('stories.edit')}
        label={t('stories.editTitle')}
        onPress={() => setOpen('settings')}
      />
      <BarButton icon="trash" label={t('stories.deleteTitle')} onPress={askToDelete} />
      {open === 'viewers' && <ViewersSheet storyId={story.id} onClose={close} />}
      {open === 'settings' && <StoryEditSheet story={story} onClose={close} />}
    </View>
  );
}

interface BarButtonProps {
  icon: IconName;
  text?: string;
  label: string;
  onPress: () => void;
}

/**
 * Without `text`, only the icon is drawn, and `label` still names the button. The view count
 * arrives as a string, so "0" is truthy and is shown, where the number 0 would be left out.
 */
function BarButton({ icon, text, label, onPress }: BarButtonProps) {
  const styles = useStyles();
  return (
    <Pressy aria-label={label} onPress={onPress} style={styles.button}>
      <Icon name={icon} size={19} color={INK} />
      {!!text && <Text style={styles.text}>{text}</Text>}
    </Pressy>
  );
}

const useStyles = makeStyles((_c, type) => ({
  bar: { flexDirection: 'row', justifyContent: 'center', gap: 10, pointerEvents: 'box-none' },
  button: {
    height: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 16,
    borderRadius: 15,
    borderWidth: 1,
    borderColor: LINE,
    backgroundColor: SHADE,
  },
  text: { ...type.button, color: INK },
}));
