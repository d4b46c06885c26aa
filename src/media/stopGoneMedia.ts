import { type ChatState, useMessagesStore } from '@/messages/openChat/openChatStore';
import { useShownMedia } from './viewer/openViewer';
import { useVoicePlayback } from './voice/voicePlayback';

/**
 * Stops voice notes and closes a photo or video in full screen when their message leaves the chat.
 * Otherwise a note would play without a button to stop it. Returns a function that ends this.
 */
export const stopGoneMedia = (conversationId: string): (() => void) =>
  useMessagesStore.subscribe((now, before) => {
    const hasGone = (mediaId: string) =>
      shows(before.chats[conversationId], mediaId) && !shows(now.chats[conversationId], mediaId);
    const { playbacks, stop } = useVoicePlayback.getState();
    for (const mediaId of Object.keys(playbacks)) if (hasGone(mediaId)) stop(mediaId);
    const { shown } = useShownMedia.getState();
    if (shown && hasGone(shown.media.mediaId)) useShownMedia.setState({ shown: null });
  });

const shows = (chat: ChatState | undefined, mediaId: string) =>
  chat?.messages.some(({ media }) => media?.mediaId === mediaId);
