/*
 * Puts one conversation on the screen and connects its parts: the header or search bar, the
 * messages, the composer and the sheets. Hooks supply the data and the commands, while this
 * component holds the draft reply, the ids of the messages whose sheets are open and the reason
 * why something was not sent. Text leaves through send and media through attach, and both report
 * to the same notSent state. Whether the person may write decides between the composer and a
 * notice, and also whether replying and editing are offered.
 */
import { useIsFocused } from 'expo-router';
import { type ComponentRef, useRef, useState } from 'react';
import { type TextInput, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAuthStore } from '@/core/auth/authStore';
import { useScreenProtection, useScreenProtectionStore } from '@/core/settings/screenProtection';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useGroupChatSync } from '@/groups/useGroupChatSync';
import type { PickedMedia } from '@/media/mediaRepository';
import { useMediaSender } from '@/media/useMediaSender';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { AdminsOnlyNotice } from '@/ui/AdminsOnlyNotice';
import { Screen } from '@/ui/Screen';
import { useKeyboardOverlap } from '@/ui/useKeyboardOverlap';
import { canHover } from '@/ui/useLayout';
import { Composer } from '../composer/Composer';
import type { Leaving } from '../composer/draft';
import { EditHistorySheet } from '../EditHistorySheet';
import { ChatOptionsSheet } from './ChatOptionsSheet';
import { ConversationTop } from './ConversationTop';
import { ForwardSheet } from './ForwardSheet';
import { MessageActionSheet } from './MessageActionSheet';
import { Messages } from './Messages';
import { toggleReaction } from './messageCommands';
import { RetrySheet } from './RetrySheet';
import { UnavailableChat } from './UnavailableChat';
import { useChatMessaging } from './useChatMessaging';
import { useConversation, useShownMessage } from './useConversation';
import { useHeldMessage } from './useHeldMessage';
import { useNotSent } from './useNotSent';
import { useOpenConversation } from './useOpenConversation';
import { useTypists } from './useTypists';

interface ChatThreadProps {
  conversationId: string;
  /** Whether the chat is shown beside the list of chats. */
  embedded?: boolean;
  /** Whether the chat was opened automatically. */
  isAutomatic?: boolean;
  /** The message to begin at. */
  jumpMessageId?: string;
  /** The search that led to this chat. Its words are highlighted. */
  jumpQuery?: string;
}

/** One conversation. The key gives each chat its own state, such as the selected messages. */
export function ChatThread(props: ChatThreadProps) {
  const { conversationId, jumpMessageId } = props;
  // The message to jump to is part of the key, so opening another search result in the same chat
  // also starts afresh. Selections, open sheets and the search are then reset, as when the chat
  // changes.
  return <Conversation key={`${conversationId} ${jumpMessageId}`} {...props} />;
}

function Conversation(props: ChatThreadProps) {
  const { conversationId, embedded = false, jumpMessageId, jumpQuery } = props;
  const insets = useSafeAreaInsets();
  const isDemo = useAuthStore((state) => state.isDemo);
  const userId = useAuthStore(({ user }) => user?.id);
  const { conversation, name, isGroup, members } = useConversation(conversationId);
  const typists = useTypists(conversationId, members);
  const messaging = useChatMessaging(conversationId, userId);
  const hasLeft = conversation?.hasLeft === true;
  // Called for direct chats too, because hooks must run on every render. The second argument is
  // false for them, in a demo and after leaving.
  const group = useGroupChatSync(conversationId, isGroup && !isDemo && !hasLeft);
  const canSend = group.canSend && !hasLeft;
  // Does not depend on canSend: in an existing group where the person may not write, reactions
  // stay available. They go away after leaving or once the group is deleted.
  const onReact = hasLeft || group.settings?.deletedAt ? undefined : toggleReaction;
  const isProtected = useScreenProtectionStore(({ chats }) => chats[conversationId] === true);
  const isUnavailable = useMessagesStore(({ chats }) => chats[conversationId]?.isUnavailable);

  const body = useRef<ComponentRef<typeof View>>(null);
  const overlap = useKeyboardOverlap(body);
  const input = useRef<ComponentRef<typeof TextInput>>(null);
  const reply = useHeldMessage('reply', conversationId);
  const { message: replyTo, hold: setReplyTo } = reply;
  const notSent = useNotSent(conversationId);
  // True while another screen has the focus. This one stays mounted underneath, so the composer
  // has to be told.
  const isCovered = !useIsFocused();
  // Only the id is kept. The message is looked up on each render, so an open sheet follows changes
  // to it. The retry sheet below works the same way.
  const [actionsId, setActionsId] = useState<string | null>(null);
  const actionsMessage = useShownMessage(conversationId, actionsId);
  const [retryId, setRetryId] = useState<string | null>(null);
  const retried = useShownMessage(conversationId, retryId);
  // The second click of a double click on "Retry" hits the message, which is being sent by then.
  const failedMessage = retried?.status === 'failed' ? retried : null;
  const [areOptionsOpen, setOptionsOpen] = useState(false);

  const attachments = useMediaSender(conversationId, notSent.noteResult);

  useOpenConversation(conversationId, jumpMessageId);
  useScreenProtection(conversationId, isProtected && !isDemo);

  // Sends a text and tells the composer whether the store took it. Even a call that does not throw
  // can return a result worth showing, so the result goes to noteResult and an error to noteError.
  async function send(body: string, leaving: Leaving): Promise<boolean> {
    // Clears the reply in the composer at once. The replyTo constant still holds the value from
    // this render, so the options below contain it.
    setReplyTo(null);
    const { send } = useMessagesStore.getState();
    try {
      const options = { replyTo, ...leaving };
      notSent.noteResult(await send(conversationId, { t: 'text', body }, options));
      return true;
    } catch (error) {
      notSent.noteError(error);
      return false;
    }
  }

  // Focuses the field before sending, so on devices with a pointer the person can type while the
  // media is on its way. The reply is released only if the send reports success; otherwise it
  // stays for another try.
  async function attach(picked: PickedMedia) {
    if (canHover()) input.current?.focus();
    if (await attachments.send(picked, { replyTo })) reply.release();
  }

  // A null result means that no edit was started, and the reply is kept. Otherwise it is dropped,
  // so that the composer does not hold a reply and an edit together.
  function edit(message: MessageRecord) {
    if (messaging.startEdit(message) !== null) setReplyTo(null);
  }

  // The search bar had the focus, so it goes back to the composer. Without a pointer this is
  // skipped, since focusing would bring up the on-screen keyboard.
  function closeSearch() {
    messaging.closeSearch();
    if (canHover()) input.current?.focus();
  }

  // Must stay below all the hooks, because React needs the same hooks to run in the same order on
  // every render.
  if (isUnavailable) return <UnavailableChat embedded={embedded} />;

  // On its own screen the space is at least 12: an inset of 34 gives 34, and an inset of 0 gives
  // 12. While the keyboard overlaps the body, 8 is used instead, since the body's padding already
  // lifts the composer.
  const spaceBelow = embedded ? 18 : Math.max(insets.bottom, 12);
  // While the search is open, its query is highlighted, even if it is still empty. After it
  // closes, the words of the search that led here are highlighted again.
  return (
    <Screen grain={false} style={!embedded && { paddingTop: insets.top }}>
      <ConversationTop
        conversationId={conversationId}
        messaging={messaging}
        embedded={embedded}
        typists={typists}
        canWrite={canSend}
        attaching={attachments.status}
        onOpenOptions={() => setOptionsOpen(true)}
        onCloseSearch={closeSearch}
      />
      <View ref={body} collapsable={false} style={{ flex: 1, paddingBottom: overlap }}>
        <Messages
          conversationId={conversationId}
          messaging={messaging}
          highlight={messaging.searchOpen ? messaging.search.query : jumpQuery}
          isTyping={typists.length > 0}
          onOpenActions={({ id }) => setActionsId(id)}
          onRetry={({ id }) => setRetryId(id)}
          onReply={canSend ? setReplyTo : undefined}
          onReact={onReact}
          onLeave={() => input.current?.focus()}
        />
        <View style={{ paddingBottom: overlap > 0 ? 8 : spaceBelow }}>
          {!canSend && (
            <AdminsOnlyNotice isDeleted={!!group.settings?.deletedAt} hasLeft={hasLeft} />
          )}
          {canSend && (
            <Composer
              conversationId={conversationId}
              chatName={name}
              otherUser={conversation?.otherUser}
              people={isGroup ? members.filter(({ id }) => id !== userId) : []}
              inputRef={input}
              replyTo={replyTo}
              onCancelReply={() => setReplyTo(null)}
              onSend={send}
              editing={messaging.editing}
              onCancelEdit={messaging.cancelEdit}
              onSaveEdit={messaging.submitEdit}
              onTyping={(isTyping) =>
                useMessagesStore.getState().sendTyping(conversationId, isTyping)
              }
              onAttach={attach}
              notSent={notSent.reason}
              onCloseNotSent={notSent.close}
              isPutAside={messaging.selecting}
              isCovered={isCovered}
              isAutomatic={props.isAutomatic}
              isAttaching={attachments.status !== null}
            />
          )}
        </View>
      </View>

      <MessageActionSheet
        message={actionsMessage}
        messaging={messaging}
        onReply={canSend ? setReplyTo : undefined}
        onEdit={canSend ? edit : undefined}
        onReact={onReact}
        onClose={() => setActionsId(null)}
      />
      <RetrySheet message={failedMessage} onClose={() => setRetryId(null)} />
      {conversation && (
        <ChatOptionsSheet
          visible={areOptionsOpen}
          conversation={conversation}
          embedded={embedded}
          onClose={() => setOptionsOpen(false)}
          onSearch={messaging.openSearch}
        />
      )}
      <ForwardSheet
        messages={messaging.forwarding}
        onClose={messaging.closeForward}
        onForward={messaging.doForward}
      />
      <EditHistorySheet entries={messaging.history} onClose={messaging.closeHistory} />
    </Screen>
  );
}
