import { t } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { firstOf, storyReactionText, storyReplyText } from './storyPayload';
import type { StoryRecord } from './storyRecord';

export const MAX_REPLY_LENGTH = 2000;

/** Sends a reply into the chat with the author, and returns the chat's id. */
export async function replyToStory(story: StoryRecord, text: string): Promise<string> {
  const reply = firstOf(text.trim(), MAX_REPLY_LENGTH);
  if (!reply) throw new Error('Write a reply first.');
  if (story.isOwn) throw new Error("You can't reply to your own story.");
  return sendStoryDirectMessage(story.authorId, storyReplyText(story.payload, reply));
}

export async function reactToStory(story: StoryRecord, emoji: string): Promise<string> {
  if (story.isOwn) throw new Error("You can't react to your own story.");
  return sendStoryDirectMessage(story.authorId, storyReactionText(story.payload, emoji));
}

async function sendStoryDirectMessage(authorId: string, body: string): Promise<string> {
  const conversationId = await conversationRepository.createDirectConversation(authorId);
  const { status } = await send(conversationId, body);
  if (status === 'failed') throw new Error("Couldn't send. Check your connection and try again.");
  return conversationId;
}

/** Notifies mentioned people with a message in their direct chat. Never throws. */
export async function notifyStoryMentions(userIds: string[]): Promise<void> {
  const body = t('stories.mentionMessage');
  for (const { id, conversationType, otherUser } of useChatsStore.getState().conversations)
    if (conversationType === 'direct' && otherUser && userIds.includes(otherUser.id))
      // Ignore errors, because the story is posted already and other people still have to be
      // notified.
      await send(id, body).catch(() => {});
}

const send = (conversationId: string, body: string) =>
  useMessagesStore.getState().send(conversationId, { t: 'text', body });
