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

/**
 * Number of open screens by conversation. A chat can be open twice, when its group and community
 * lead back to the same chat.
 */
const screenCounts = new Map<string, number>();

/** Keeps the conversation open while the screen shows it. Starts at a message, if one is given. */
export function useOpenConversation(conversationId: string, jumpMessageId?: string): void {
  const userId = useAuthStore(({ user }) => user?.id);

  useEffect(() => {
    if (!conversationId || !userId) return;
    useChatPrefsStore.getState().setMarkedUnread(conversationId, false);
    const { open, close } = useMessagesStore.getState();
    const opening = open(conversationId).catch((error) => {
      // After signing out, the screen is closed anyway.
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

  // While another tab or screen covers the chat, new messages are not marked as read.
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
    // Read the store again, because the conversation was opened after this render.
    if (!jumpMessageId || hasJumped.current || isLoading || chats[conversationId]?.isLoading)
      return;
    hasJumped.current = true;
    void jumpTo(conversationId, jumpMessageId);
  }, [conversationId, jumpMessageId, isLoading]);
}
