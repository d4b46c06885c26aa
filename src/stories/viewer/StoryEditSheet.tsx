/*
 * Shows a sheet with a switch for replies and a list of the story's audience from which people can
 * be picked. The two parts save differently. The reply switch is sent as soon as it is flipped,
 * while picked people only collect in `chosen` until the button at the bottom sends them together.
 * That button just closes the sheet as long as nobody is picked.
 */
import { useState } from 'react';
import { friendlyError } from '@/core/backend';
import { toggled } from '@/core/toggled';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { notify } from '@/ui/dialogs';
import { Eyebrow } from '@/ui/Eyebrow';
import { FormToggle } from '@/ui/FormToggle';
import { orTell } from '@/ui/orTell';
import { Sheet } from '@/ui/Sheet';
import { Toggle } from '@/ui/Toggle';
import { useAction } from '@/ui/useAction';
import { useLoaded } from '@/ui/useLoaded';
import { useStoriesStore } from '../storiesStore';
import type { StoryRecord } from '../storyRecord';
import { storyRepository } from '../storyRepository';
import { SheetPeople } from './SheetPeople';

/**
 * Turns replies to one of the person's own stories on or off, and removes it from people who got
 * it.
 */
export function StoryEditSheet({ story, onClose }: { story: StoryRecord; onClose: () => void }) {
  const t = useT();
  const setAllowReplies = useStoriesStore((state) => state.setAllowReplies);
  // `useLoaded` can return nothing, and then both `people` and `error` are undefined.
  const { value: people, error } = useLoaded(story.id, storyRepository.audience) ?? {};
  const [allowsReplies, setAllowsReplies] = useState(story.allowReplies);
  const [chosen, setChosen] = useState<string[]>([]);
  const { isBusy, runAlone } = useAction();
  const count = chosen.length;
  // Only a list that has loaded and is empty gives this notice. While `people` is undefined, the
  // sheet does not claim that nobody got the story.
  const nobody = people?.length === 0 ? t('stories.noAudience') : undefined;

  async function switchReplies(allow: boolean) {
    // The switch moves before the request is answered. If saving `false` fails, it goes back to
    // `true`.
    setAllowsReplies(allow);
    const isDone = await orTell('stories.editFailed', setAllowReplies(story.id, allow));
    if (!isDone) setAllowsReplies(!allow);
  }

  async function hide() {
    const isDone = await runAlone('stories.editFailed', () =>
      storyRepository.hideFrom(story.id, chosen),
    );
    // After a failure the sheet stays open with the same people picked, so the person can press
    // the button again.
    if (!isDone) return;
    notify(t('stories.hiddenTitle'), t('stories.hiddenBody', { count }));
    onClose();
  }

  return (
    <Sheet visible onClose={onClose} title={t('stories.editTitle')}>
      <FormToggle
        label={t('stories.allowReplies')}
        hint={t('stories.allowRepliesHint')}
        value={allowsReplies}
        onChange={switchReplies}
      />
      <Eyebrow>{t('stories.hideFrom')}</Eyebrow>
      <SheetPeople
        people={people}
        notice={error ? friendlyError(error) : nobody}
        maxHeight={300}
        right={({ userId, displayName }) => (
          <Toggle
            label={t('stories.hideFromName', { name: displayName })}
            value={chosen.includes(userId)}
            onValueChange={() => setChosen(toggled(chosen, userId))}
          />
        )}
      />
      {count > 0 ? (
        <Button label={t('stories.hideFromCount', { count })} loading={isBusy} onPress={hide} />
      ) : (
        <Button label={t('common.done')} variant="ghost" onPress={onClose} />
      )}
    </Sheet>
  );
}
