/*
 * Words the question to suit the current mute state, and changes the store only after the person
 * agrees.
 */
import { t } from '@/i18n/translate';
import { confirmAction } from '@/ui/confirmAction';
import { orTell } from '@/ui/orTell';
import { useStoriesStore } from './storiesStore';
import type { StoryGroup } from './tray/trayRules';

/** Asks for confirmation, and then mutes or unmutes an author. Never throws. */
export async function confirmToggleMute({
  userId,
  displayName,
  muted,
}: Pick<StoryGroup, 'userId' | 'displayName' | 'muted'>): Promise<void> {
  // `muted` is the state before the change, so a muted author gets the words for unmuting and
  // `setMuted` gets false.
  const verb = muted ? 'unmute' : 'mute';
  const title = t(`stories.${verb}Title`, { name: displayName });
  const label = t(muted ? 'channels.unmute' : 'channels.mute');
  if (!(await confirmAction(title, t(`stories.${verb}Body`), label))) return;
  const muting = useStoriesStore.getState().setMuted(userId, !muted);
  await orTell('stories.localOnly', muting, t('stories.syncFailed'));
}
