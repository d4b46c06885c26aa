import { useEffect, useState } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import type { GroupRole } from '@/core/storage/conversationRecord';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { canSendMessages } from './groupRules';
import type { GroupSettings } from './groupSettings';
import { followGroup } from './groupSync';

interface GroupChat {
  /** Null until they are loaded. */
  settings: GroupSettings | null;
  role: GroupRole | null;
  /** Whether to show the message field. The backend checks the permission itself. */
  canSend: boolean;
}

/** @param enabled True for groups, except in the demo account. */
export function useGroupChatSync(conversationId: string, enabled: boolean): GroupChat {
  const [settings, setSettings] = useState<GroupSettings | null>(null);
  useEffect(() => {
    if (!enabled) return;
    const end = followGroup(conversationId, setSettings);
    return () => {
      end();
      setSettings(null);
    };
  }, [conversationId, enabled]);

  const userId = useAuthStore(({ user }) => user?.id);
  const role = useMessagesStore(
    ({ chats }) =>
      chats[conversationId]?.conversation?.members.find(({ id }) => id === userId)?.role ?? null,
  );
  const canSend = !enabled || !settings || canSendMessages(role ?? 'member', settings);
  return { settings, role, canSend };
}
