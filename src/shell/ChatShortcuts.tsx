import { router } from 'expo-router';
import { useEffect } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { useChatsStore } from '@/messages/list/chatsStore';
import { onShortcut, setShortcuts } from '@/platform/system/shortcuts';
import { useAppLockStore } from './lock/appLockStore';
import { chatOfShortcut, shortcutsFor } from './shortcutRules';

/** Keeps the menu of the app's icon up to date with favourite and pinned chats. Renders nothing. */
export function ChatShortcuts() {
  const hasAccount = useAuthStore(({ user, isDemo }) => user !== null && !isDemo);
  // The menu shows the names of chats, even while Halu is locked. So it stays empty if there is a
  // lock.
  const hasLock = useAppLockStore((state) => state.enabled);
  const conversations = useChatsStore((state) => state.conversations);
  const favorites = useChatPrefsStore((state) => state.favorites);

  useEffect(() => {
    const shortcuts = hasAccount && !hasLock ? shortcutsFor(conversations, favorites) : [];
    // If the launcher refuses the shortcuts, the app works without them.
    setShortcuts(shortcuts).catch(() => {});
  }, [hasAccount, hasLock, conversations, favorites]);

  useEffect(
    () =>
      onShortcut((href) => {
        const id = chatOfShortcut(href);
        if (id) router.navigate({ pathname: '/chat/[id]', params: { id } });
      }),
    [],
  );

  return null;
}
