/*
 * Chooses the call controls that fit the chat. A group gets one button, which looks for a running
 * call and opens its own sheet, while a direct chat gets a video and a voice button that place the
 * call at once.
 */
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useT } from '@/i18n/translate';
import { conversationTitle } from '@/messages/list/conversationRules';
import { IconButton } from '@/ui/IconButton';
import { GroupCallButton } from './GroupCallButton';
import { placeCall } from './placeCall';
import type { CallType } from './rules/callRecord';

interface CallButtonsProps {
  conversation: ConversationRecord;
  /**
   * Whether the person may write in the chat. Members who may not can't start a group call either.
   */
  canWrite: boolean;
  size: number;
}

/** The call buttons in the header of a chat. */
export function CallButtons({ conversation, canWrite, size }: CallButtonsProps) {
  const t = useT();
  const isDemo = useAuthStore((state) => state.isDemo);
  const { id: conversationId, conversationType, otherUser, members } = conversation;

  // In a demo this renders nothing for a group. The key remounts the button when the chat changes,
  // so an open sheet or a live call of the previous group isn't carried over.
  if (conversationType === 'group')
    return (
      !isDemo && (
        <GroupCallButton
          key={conversationId}
          conversationId={conversationId}
          groupName={conversationTitle(conversation)}
          memberCount={members.length}
          canStart={canWrite}
        />
      )
    );
  // Without the other person there is nobody to call, and `call` below reads their id and name.
  if (!otherUser) return null;

  const call = (callType: CallType) =>
    placeCall(
      { conversationId, peerId: otherUser.id, peerName: otherUser.displayName, callType },
      'thread.callFailed',
    );
  return (
    <>
      <IconButton
        icon="video"
        size={size}
        label={t('thread.videoCall')}
        onPress={() => call('video')}
      />
      <IconButton
        icon="phone"
        size={size}
        label={t('thread.voiceCall')}
        onPress={() => call('voice')}
      />
    </>
  );
}
