import { type ChatState, useMessagesStore } from '@/messages/openChat/openChatStore';
import { useVoicePlayback } from './voicePlayback';

/** A note that leaves the chat has no button left. Gives the function that ends the watch. */
export const stopGoneVoiceNotes = (conversationId: string): (() => void) =>
  useMessagesStore.subscribe((now, before) => {
    const { playbacks, stop } = useVoicePlayback.getState();
    for (const mediaId of Object.keys(playbacks))
      if (
        shows(before.chats[conversationId], mediaId) &&
        !shows(now.chats[conversationId], mediaId)
      )
        stop(mediaId);
  });

const shows = (chat: ChatState | undefined, mediaId: string) =>
  chat?.messages.some(({ media }) => media?.mediaId === mediaId);
