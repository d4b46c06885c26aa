import { useFocusEffect } from 'expo-router';
import { useCallback, useEffect, useRef } from 'react';
import { useAuthStore } from '@/core/auth/authStore';
import { currentSession } from '@/core/auth/session';
import { useChatPrefsStore } from '@/core/settings/chatPrefsStore';
import { stopGoneMedia } from '@/media/stopGoneMedia';
import { useVoicePlayback } from '@/media/voice/voicePlayback';
import { useChatsStore } from '@/messages/list/chatsStore';
import { readOpenChat, useMessagesStore } from '@/messages/openChat/openChatStore';
import { orTell } from '@/ui/orTell';

/** By conversation. One can lie on itself: chat, group, community, and that chat again. */
const screenCounts = new Map<string, number>();

/** Keeps the conversation open for as long as the screen shows it. Begins at a message, if given. */
export function useOpenConversation(conversationId: string, jumpMessageId?: string): void {
  const userId = useAuthStore(({ user }) => user?.id);

  useEffect(() => {
    if (!conversationId || !userId) return;
    useChatPrefsStore.getState().setMarkedUnread(conversationId, false);
    const { open, close } = useMessagesStore.getState();
    const opening = open(conversationId).catch((error) => {
      // Who has been signed out meanwhile is elsewhere.
      if (currentSession()) throw error;
    });
    void orTell('thread.openFailed', opening);
    screenCounts.set(conversationId, (screenCounts.get(conversationId) ?? 0) + 1);
    return () => {
      const others = (screenCounts.get(conversationId) ?? 1) - 1;
      screenCounts.set(conversationId, others);
      if (others === 0) close(conversationId);
      useVoicePlayback.getState().reset();
    };
  }, [conversationId, userId]);

  useEffect(() => stopGoneMedia(conversationId), [conversationId]);

  // While another tab or screen lies over it, nobody reads what comes.
  useFocusEffect(
    useCallback(() => {
      if (!conversationId) return;
      const { setOpenConversation } = useChatsStore.getState();
      setOpenConversation(conversationId);
      if (useMessagesStore.getState().chats[conversationId]?.isLoading === false) readOpenChat();
      return () => setOpenConversation(null);
    }, [conversationId]),
  );

  const hasJumped = useRef(false);
  const isLoading = useMessagesStore(({ chats }) => chats[conversationId]?.isLoading);
  useEffect(() => {
    const { chats, jumpTo } = useMessagesStore.getState();
    // Asked again: the conversation was opened after this was drawn.
    if (!jumpMessageId || hasJumped.current || isLoading || chats[conversationId]?.isLoading)
      return;
    hasJumped.current = true;
    void jumpTo(conversationId, jumpMessageId);
  }, [conversationId, jumpMessageId, isLoading]);
}
