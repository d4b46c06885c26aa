/*
 * Offers to choose a sound for one chat and, once it has one, to reset it. Both rows pass their
 * work to change, which then reads the stored state again.
 */
import { useEffect, useState } from 'react';
import { useT } from '@/i18n/translate';
import { orTell } from '@/ui/orTell';
import { SheetRow } from '@/ui/SheetRow';
import { disableChatSound, enableChatSound, hasChatSound } from '../chatSounds';

/**
 * The rows for a chat's own sound, in the sheet with its options. They are mounted each time the
 * sheet opens.
 */
export function ChatSoundRows({ conversationId, name }: { conversationId: string; name: string }) {
  const t = useT();
  const [hasSound, setHasSound] = useState(false);
  // The void operator matters: an effect may return only a cleanup function, not a promise.
  useEffect(() => void hasChatSound(conversationId).then(setHasSound), [conversationId]);

  // Asks again instead of assuming success, so the rows match what is stored.
  async function change(work: Promise<void>) {
    await orTell('thread.soundFailed', work);
    setHasSound(await hasChatSound(conversationId));
  }

  return (
    <>
      <SheetRow
        icon="bell"
        label={t(hasSound ? 'thread.changeChatSound' : 'thread.chatSound')}
        onPress={() => change(enableChatSound(conversationId, name))}
      />
      {hasSound && (
        <SheetRow
          icon="refresh"
          label={t('thread.resetChatSound')}
          onPress={() => change(disableChatSound(conversationId))}
        />
      )}
    </>
  );
}
