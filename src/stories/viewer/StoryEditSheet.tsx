import { useState } from 'react';
import { Text, View } from 'react-native';
import { friendlyError } from '@/core/backend';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Eyebrow } from '@/ui/Eyebrow';
import { orTell } from '@/ui/orTell';
import { Sheet } from '@/ui/Sheet';
import { Toggle } from '@/ui/Toggle';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { storyRepository } from '../storyRepository';
import { SheetPeople, usePeopleOf } from './SheetPeople';

/** Switches the replies to an own story, and takes it away from people who got it. */
export function StoryEditSheet({ story, onClose }: { story: StoryRecord; onClose: () => void }) {
  const t = useT();
  const styles = useStyles();
  const setAllowReplies = useStoriesStore((state) => state.setAllowReplies);
  const { people, error } = usePeopleOf(story.id, storyRepository.audience);
  const [allowsReplies, setAllowsReplies] = useState(story.allowReplies);
  const [chosen, setChosen] = useState<string[]>([]);
  const [isSaving, setSaving] = useState(false);
  const count = chosen.length;
  const nobody = people?.length === 0 ? t('stories.noAudience') : undefined;

  async function switchReplies(allow: boolean) {
    setAllowsReplies(allow);
    const isDone = await orTell('stories.editFailed', setAllowReplies(story.id, allow));
    if (!isDone) setAllowsReplies(!allow);
  }

  async function hide() {
    setSaving(true);
    const isDone = await orTell('stories.editFailed', storyRepository.hideFrom(story.id, chosen));
    setSaving(false);
    if (!isDone) return;
    notify(t('stories.hiddenTitle'), t('stories.hiddenBody', { count }));
    onClose();
  }

  return (
    <Sheet visible onClose={onClose} title={t('stories.editTitle')}>
      <View style={styles.row}>
        <View style={styles.texts}>
          <Text style={styles.label}>{t('stories.allowReplies')}</Text>
          <Text style={styles.hint}>{t('stories.allowRepliesHint')}</Text>
        </View>
        <Toggle
          label={t('stories.allowReplies')}
          value={allowsReplies}
          onValueChange={switchReplies}
        />
      </View>
      <Eyebrow>{t('stories.hideFrom')}</Eyebrow>
      <SheetPeople
        people={people}
        notice={error ? friendlyError(error) : nobody}
        maxHeight={300}
        avatarSize={36}
        right={({ userId, displayName }) => (
          <Toggle
            label={t('stories.hideFromName', { name: displayName })}
            value={chosen.includes(userId)}
            onValueChange={(isOn) =>
              setChosen(isOn ? [...chosen, userId] : chosen.filter((id) => id !== userId))
            }
          />
        )}
      />
      {count > 0 ? (
        <Button label={t('stories.hideFromCount', { count })} loading={isSaving} onPress={hide} />
      ) : (
        <Button label={t('common.done')} variant="ghost" onPress={onClose} />
      )}
    </Sheet>
  );
}

const useStyles = makeStyles((_c, type, f) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  texts: { flex: 1, gap: 2 },
  label: { ...type.body, fontFamily: f.medium },
  hint: type.caption,
}));
