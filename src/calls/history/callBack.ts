/*
 * Starts a new call from a history entry or opens its chat. Both first look for the conversation,
 * and fall back differently if there is none.
 */
import { router } from 'expo-router';
import { currentSession } from '@/core/auth/session';
import type { CallLogEntry } from '@/core/storage/callLogEntry';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { orTell } from '@/ui/orTell';
import { placeCall, placeGroupCall } from '../placeCall';
import { groupOf } from './historyRules';

export function callBack(entry: CallLogEntry, callType = entry.callType): void {
  const { peerId, peerName } = entry;
  const known = conversationOf(entry);
  const place = (conversationId: string) =>
    groupOf(entry)
      ? placeGroupCall({ conversationId, groupName: peerName, callType })
      : placeCall({ conversationId, peerId, peerName, callType });
  // Only a call with one person can get past this check, because a group's id is part of its
  // peerId. In the demo, nothing happens then.
  if (known) void place(known);
  else if (!currentSession()?.isDemo)
    void orTell(
      'calls.failed',
      conversationRepository.createDirectConversation(peerId).then(place),
    );
}

export function openChatOf(entry: CallLogEntry): void {
  const id = conversationOf(entry);
  router.navigate(id ? { pathname: '/chat/[id]', params: { id } } : '/(tabs)/chats');
}

/**
 * Undefined if the chat store has no conversation with this person.
 */
const conversationOf = (entry: CallLogEntry): string | undefined =>
  groupOf(entry) ??
  useChatsStore.getState().conversations.find(({ otherUser }) => otherUser?.id === entry.peerId)
    ?.id;
