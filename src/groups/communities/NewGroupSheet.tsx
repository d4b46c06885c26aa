/*
 * Asks for a name, creates a group inside the community through the store and opens its chat. The
 * name is passed on as typed because the store cleans it. The button applies the same cleaning, so
 * it stays disabled while nothing would be left of the name.
 */
import { useState } from 'react';
import { cleanName } from '@/core/cleanName';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { Sheet } from '@/ui/Sheet';
import { TextField } from '@/ui/TextField';
import { useAction } from '@/ui/useAction';
import { openNewChat } from '../openChat';
import { useCommunitiesStore } from './communitiesStore';

export function NewGroupSheet({
  communityId,
  onClose,
}: {
  communityId: string;
  onClose: () => void;
}) {
  const t = useT();
  const { isBusy, run } = useAction();
  const [name, setName] = useState('');

  // The sheet closes only after the group exists, so a failed creation keeps it open with the
  // typed name. It closes before the chat opens.
  async function create() {
    const conversationId = await useCommunitiesStore.getState().createGroup(communityId, name);
    onClose();
    await openNewChat(conversationId);
  }

  return (
    <Sheet visible title={t('communities.newGroup')} onClose={onClose}>
      <TextField
        label={t('newGroup.name')}
        icon="users"
        placeholder={t('newGroup.namePlaceholder')}
        value={name}
        onChangeText={setName}
        maxLength={64}
        autoFocus
      />
      <Button
        label={t('newGroup.create')}
        loading={isBusy}
        disabled={!cleanName(name)}
        onPress={() => run('newGroup.failed', create)}
      />
    </Sheet>
  );
}
