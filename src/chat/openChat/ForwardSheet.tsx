/*
 * Lets a person pick chats from the chat list and hands the chosen ids to `onForward`. The outer
 * component owns the visibility and the `sending` flag, while the inner one owns the choice and
 * the filter and exists only as long as there are messages. The forwarding rules are asked twice:
 * for the limit that governs each tap, and for whether the button may be pressed. Each tap goes
 * through `withChoice`, which computes the next list of ids.
 */
import { useState } from 'react';
import { FlatList, Text, View } from 'react-native';
import { textMatcher } from '@/core/foldText';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { conversationTitle } from '@/messages/list/conversationRules';
import {
  checkForwardSelection,
  MAX_FREQUENT_FORWARD_CHATS,
  maxForwardTargets,
} from '@/messages/rules/forwardRules';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/icons/Icon';
import { NameRow } from '@/ui/list/NameRow';
import { SearchField } from '@/ui/SearchField';
import { Sheet } from '@/ui/Sheet';

interface ForwardSheetProps {
  /** Null while the sheet is closed. */
  messages: MessageRecord[] | null;
  /**
   * Not called while a forward is being sent, as the sheet then ignores requests to close.
   */
  onClose: () => void;
  onForward: (conversationIds: string[]) => Promise<void>;
}

/** Asks to which chats the messages are forwarded. */
export function ForwardSheet({ messages, onClose, onForward }: ForwardSheetProps) {
  const t = useT();
  // Kept outside `ChatChoice` because the sheet needs it to refuse closing and the button needs it
  // to show its loading state.
  const [sending, setSending] = useState(false);

  // The flag goes up before the wait, so the sheet cannot be closed while the messages are on
  // their way. Closing the sheet after a success is left to the owner of `messages`.
  async function forward(conversationIds: string[]) {
    setSending(true);
    await onForward(conversationIds);
    setSending(false);
  }

  return (
    <Sheet
      visible={messages !== null}
      title={t('forward.title', { count: messages?.length ?? 0 })}
      onClose={() => !sending && onClose()}
    >
      {messages && <ChatChoice messages={messages} sending={sending} onForward={forward} />}
    </Sheet>
  );
}

interface ChatChoiceProps {
  messages: MessageRecord[];
  sending: boolean;
  onForward: (conversationIds: string[]) => Promise<void>;
}

/**
 * Mounted anew each time `messages` goes from null to a list, so every opening starts with no
 * chosen chat and no filter.
 */
function ChatChoice({ messages, sending, onForward }: ChatChoiceProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const conversations = useChatsStore((state) => state.conversations);
  // The ids are in the order in which they were tapped, and `onForward` receives them in that
  // order.
  const [chosen, setChosen] = useState<string[]>([]);
  const [filter, setFilter] = useState('');

  // Depends on the messages themselves: a message with a `forwardCount` of 3 may go to five chats,
  // one with 4 only to a single chat. The hint above the list is chosen by the same number.
  const limit = maxForwardTargets(messages);
  const isWanted = textMatcher(filter);
  // The filter narrows only what is listed. A chosen chat that no longer matches stays in
  // `chosen`, still counts towards the limit and is still sent to.
  const listed = conversations.filter(
    (conversation) => !conversation.hasLeft && isWanted(conversationTitle(conversation)),
  );

  return (
    <>
      <View style={styles.note}>
        <Icon name="lock" size={14} color={c.muted} />
        <Text style={styles.hint}>
          {limit === MAX_FREQUENT_FORWARD_CHATS
            ? t('forward.oneChat')
            : t('forward.upTo', { count: limit })}
        </Text>
      </View>
      <SearchField value={filter} onChangeText={setFilter} placeholder={t('forward.search')} />
      <FlatList
        data={listed}
        keyExtractor={({ id }) => id}
        keyboardShouldPersistTaps="handled"
        renderItem={({ item }) => (
          <ChatRow
            conversation={item}
            isChosen={chosen.includes(item.id)}
            onPress={() => setChosen(withChoice(chosen, item.id, limit))}
          />
        )}
        ListEmptyComponent={<Text style={styles.empty}>{t('forward.noChats')}</Text>}
        style={styles.list}
      />
      <Button
        icon="forward"
        label={
          chosen.length > 0 ? t('forward.sendTo', { count: chosen.length }) : t('forward.choose')
        }
        loading={sending}
        disabled={!checkForwardSelection(messages, chosen.length).ok}
        onPress={() => onForward(chosen)}
      />
    </>
  );
}

/** Adds or removes a chat. If only one chat can be chosen, the new one replaces it. */
function withChoice(chosen: string[], id: string, limit: number): string[] {
  // Removal comes before the limit check, so that a chosen chat can be taken off again when the
  // limit is reached. With a limit of 5 and 1 to 5 chosen, a tap on 3 leaves 1, 2, 4 and 5.
  if (chosen.includes(id)) return chosen.filter((other) => other !== id);
  if (chosen.length < limit) return [...chosen, id];
  // At a higher limit the same array is returned, so React sees no change of state: with 1 to 5
  // chosen, a tap on 6 does nothing.
  return limit === 1 ? [id] : chosen;
}

interface ChatRowProps {
  conversation: ConversationRecord;
  isChosen: boolean;
  onPress: () => void;
}

function ChatRow({ conversation, isChosen, onPress }: ChatRowProps) {
  const title = conversationTitle(conversation);
  // Groups get a square picture with an icon; other chats get the avatar without one.
  const isGroup = conversation.conversationType === 'group';
  return (
    <NameRow
      picture={
        <Avatar name={title} size={40} square={isGroup} icon={isGroup ? 'users' : undefined} />
      }
      name={title}
      checked={isChosen}
      onPress={onPress}
      flush
    />
  );
}

const useStyles = makeStyles((_c, type) => ({
  note: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  hint: { ...type.caption, flex: 1 },
  list: { maxHeight: 340 },
  empty: { ...type.bodyMuted, paddingVertical: 24, textAlign: 'center' },
}));
