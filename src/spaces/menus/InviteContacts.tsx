/*
 * Lists the person's active chats and sends the space's invite link to the ones they pick.
 * InviteContacts filters the chats and keeps one mark per chat, which ChatRow turns into the
 * button's text and state. A press sets the mark to sending, sendText reduces the outcome to true
 * or false, and the mark then becomes sent or is cleared. Several chats can be in progress at
 * once.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { currentSession } from '@/core/auth/session';
import { textMatcher } from '@/core/foldText';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { useTx } from '@/i18n/phrases';
import { type Translate, useT } from '@/i18n/translate';
import { useChatsStore } from '@/messages/list/chatsStore';
import { splitArchived } from '@/messages/list/conversationRules';
import { messageRepository } from '@/messages/messageRepository';
import { ScrollArea } from '@/ui/ScrollArea';
import { Avatar } from '../kit/Avatar';
import { Button } from '../kit/Button';
import { SearchBox } from '../kit/SearchBox';
import { SectionLabel } from '../kit/SectionLabel';
import { spacesStyles } from '../kit/tokens';
import { dataOf, memberOf } from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';

interface InviteContactsProps {
  spaceId: string;
  spaceName: string;
  /** Empty until the link has been created. */
  link: string;
}

/**
 * Undefined covers both a chat not yet invited and one where sending failed, as both offer the
 * button again.
 */
type Mark = 'sending' | 'sent' | undefined;

/**
 * Limits the number of rows that are rendered, as the list is not virtualized.
 */
const MAX_CHATS = 40;

/** Sends the invite link to the person's chats. */
export function InviteContacts({ spaceId, spaceName, link }: InviteContactsProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const conversations = useChatsStore((state) => state.conversations);
  const members = useSpacesStore((state) => dataOf(state, spaceId).members);
  const toast = useSpacesStore((state) => state.toast);
  const [search, setSearch] = useState('');
  const [marks, setMarks] = useState<Record<string, Mark>>({});

  useEffect(() => {
    const chats = useChatsStore.getState();
    // Needed when the chat list has not been loaded yet in this session. getState reads the store
    // once without subscribing, so the effect has no dependencies and does not run again if the
    // list stays empty.
    if (chats.conversations.length === 0) void chats.load({ sync: false });
  }, []);

  async function invite(chat: ConversationRecord) {
    // Merges into the latest marks instead of those from the render, because sends to other chats
    // may have finished in the meantime.
    const mark = (value: Mark) => setMarks((others) => ({ ...others, [chat.id]: value }));
    mark('sending');
    const body = tx('Join me in {{name}} on Halu: {{link}}', { name: spaceName, link });
    const isSent = await sendText(chat.id, body);
    // Clearing the mark after a failure enables the button again, and the toast names the chat
    // because several sends may overlap.
    mark(isSent ? 'sent' : undefined);
    if (!isSent) toast(tx("Couldn't send to {{name}}. Try again.", { name: titleOf(t, chat) }));
  }

  const isWanted = textMatcher(search);
  // The limit comes after the filter, so a search also reaches chats beyond the first 40: with 60
  // chats, one in place 50 is missing at first but appears once the search matches it and few
  // others.
  const listed = splitArchived(conversations)
    .active.filter(
      (chat) => !chat.hasLeft && (isWanted(titleOf(t, chat)) || isWanted(chat.otherUser?.username)),
    )
    .slice(0, MAX_CHATS);

  // An empty list has two texts, one for no match among existing chats and one for having no chats
  // at all. Until the link exists, rows get no onInvite, so no message can go out without a link.
  return (
    <View style={styles.block}>
      <SectionLabel>{t('spaces.ui.inviteContacts')}</SectionLabel>
      <SearchBox placeholder={t('spaces.ui.searchChats')} value={search} onChangeText={setSearch} />
      {listed.length === 0 ? (
        <Text style={styles.none}>
          {t(conversations.length > 0 ? 'spaces.ui.noChatMatch' : 'spaces.ui.chatsShowHere')}
        </Text>
      ) : (
        <ScrollArea nestedScrollEnabled style={styles.list}>
          {listed.map((chat) => (
            <ChatRow
              key={chat.id}
              chat={chat}
              hasJoined={memberOf({ members }, chat.otherUser?.id) !== undefined}
              mark={marks[chat.id]}
              onInvite={link ? () => invite(chat) : undefined}
            />
          ))}
        </ScrollArea>
      )}
    </View>
  );
}

interface ChatRowProps {
  chat: ConversationRecord;
  hasJoined: boolean;
  mark: Mark;
  /**
   * Undefined while there is no link, which disables the button.
   */
  onInvite?: () => void;
}

/**
 * Keyed by mark, with "open" standing in for undefined. The values are phrases that tx translates.
 */
const BUTTON_TEXTS = { open: 'Invite', sending: 'Sending…', sent: 'Sent' } as const;

function ChatRow({ chat, hasJoined, mark, onInvite }: ChatRowProps) {
  const t = useT();
  const tx = useTx();
  const styles = useStyles();
  const title = titleOf(t, chat);
  const action = tx(BUTTON_TEXTS[mark ?? 'open']);
  const detail =
    chat.conversationType === 'direct'
      ? `@${chat.otherUser?.username ?? ''}`
      : `${t('communities.group')} · ${t('spaces.side.members', { count: chat.members.length })}`;

  // Any mark disables the button, so a chat cannot be invited twice while sending or after
  // success. The label includes the chat's title, as screen readers would otherwise read the same
  // word for each row.
  return (
    <View style={styles.row}>
      <Avatar id={chat.otherUser?.id ?? chat.id} name={title} size={38} />
      <View style={styles.texts}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <Text numberOfLines={1} style={styles.detail}>
          {detail}
        </Text>
      </View>
      {hasJoined ? (
        <Text style={styles.detail}>{tx('Joined')}</Text>
      ) : (
        <Button
          small
          title={action}
          aria-label={`${action}, ${title}`}
          kind={mark === 'sent' ? 'secondary' : 'primary'}
          icon={mark === 'sent' ? 'checkmark' : undefined}
          disabled={!onInvite || mark !== undefined}
          onPress={onInvite}
        />
      )}
    </View>
  );
}

/**
 * Empty strings are skipped as well: a direct chat with an empty displayName and the username
 * "asha" is titled "asha".
 */
const titleOf = (t: Translate, { conversationType, otherUser, groupName }: ConversationRecord) =>
  conversationType === 'direct'
    ? otherUser?.displayName || otherUser?.username || t('profile.contact')
    : groupName || t('communities.group');

/** Returns whether the message was sent. */
async function sendText(conversationId: string, body: string): Promise<boolean> {
  const session = currentSession();
  // Being signed out counts as a failed send, so the person sees the same toast.
  if (!session) return false;
  // Sending can fail in two ways, by resolving with the status "failed" or by rejecting. Both
  // become false here, so invite needs no error handling and a row cannot stay at "Sending…" after
  // a rejection.
  return messageRepository.send(session, conversationId, { t: 'text', body }).then(
    ({ status }) => status !== 'failed',
    () => false,
  );
}

/**
 * The list's height limit makes it scroll by itself instead of stretching the sheet around it.
 */
const useStyles = spacesStyles((S) => ({
  block: { gap: 8 },
  none: { paddingVertical: 12, color: S.text3, fontSize: 13, textAlign: 'center' },
  list: { maxHeight: 280 },
  row: { paddingVertical: 6, paddingRight: 4, flexDirection: 'row', alignItems: 'center', gap: 10 },
  texts: { flex: 1 },
  title: { color: S.text, fontSize: 14.5, fontWeight: '600' },
  detail: { color: S.text3, fontSize: 12.5 },
}));
