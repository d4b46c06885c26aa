/*
 * Draws the row at the top of a chat: back button, avatar, name, status, call buttons and options.
 * The conversation is looked up by id and may not be there yet, so the parts that need it wait
 * while the row itself is already shown. Pressing the name leads to a profile, the group's page or
 * the options sheet, depending on the chat.
 */
import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { CallButtons } from '@/calls/CallButtons';
import { openProfile } from '@/contacts/openPerson';
import { useAuthStore } from '@/core/auth/authStore';
import { BotBadge } from '@/extensions/bots/BotBadge';
import { useT } from '@/i18n/translate';
import { makeStyles } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Pill } from '@/ui/Pill';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';
import { StatusLine } from './StatusLine';
import { useConversation } from './useConversation';

interface ConversationHeaderProps {
  conversationId: string;
  /** Whether the chat is shown beside the list of chats, with no screen behind it. */
  embedded: boolean;
  /** Names of the people who are typing. */
  typists: string[];
  /**
   * Only passed on to the call buttons. The header itself looks the same either way.
   */
  canWrite: boolean;
  onOpenOptions: () => void;
}

/** The name and status of the conversation, with buttons for calls and options. */
export function ConversationHeader(props: ConversationHeaderProps) {
  const { conversationId, embedded, typists, canWrite, onOpenOptions } = props;
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  // Until the conversation is found, the avatar shows "…", and the status and call buttons are
  // left out. After leaving a group, those two are hidden as well.
  const { conversation, name, isGroup } = useConversation(conversationId);
  const otherUser = conversation?.otherUser;
  // On a phone, smaller buttons leave room for the "last seen" text.
  const buttonSize = isWide ? 44 : 40;
  const hasLeft = conversation?.hasLeft;
  const isDemo = useAuthStore((state) => state.isDemo);

  // The order of the cases matters. A direct chat opens the other person's profile, and a group
  // opens its page. The rest, namely a demo group, a group that was left or a conversation not
  // found yet, falls back to the options, so the press always does something.
  function openIdentity() {
    if (otherUser) openProfile(otherUser.id);
    else if (isGroup && !isDemo && !hasLeft)
      router.navigate({ pathname: '/group/[id]', params: { id: conversationId } });
    else onOpenOptions();
  }

  // Later styles win, and a single side beats paddingHorizontal. A wide, embedded header therefore
  // keeps the gap of 6 but has 24 on the left and 16 on the right instead of 8. The back button
  // depends on embedded, not on the width.
  return (
    <View style={[styles.row, isWide && styles.wideRow, embedded && styles.embeddedRow]}>
      {!embedded && (
        <IconButton
          icon="back"
          size={buttonSize}
          label={t('common.back')}
          onPress={() => goBackOr('/(tabs)/chats')}
        />
      )}
      <Pressy
        onPress={openIdentity}
        aria-label={t('thread.openProfile', { name })}
        scaleTo={0.98}
        hoverStyle={styles.hovered}
        style={styles.identity}
      >
        <Avatar
          name={conversation ? name : '…'}
          size={embedded ? 44 : 42}
          square={isGroup}
          icon={isGroup ? 'users' : undefined}
        />
        <View style={styles.texts}>
          <View style={styles.nameLine}>
            <Text role="heading" numberOfLines={1} style={styles.name}>
              {name}
            </Text>
            <BotBadge userId={otherUser?.id} />
          </View>
          {conversation && !hasLeft && <StatusLine conversation={conversation} typists={typists} />}
        </View>
      </Pressy>
      {isWide && <Pill icon="lock" label={t('common.encrypted')} style={styles.pill} />}
      {conversation && !hasLeft && (
        <CallButtons conversation={conversation} canWrite={canWrite} size={buttonSize} />
      )}
      <IconButton
        icon="more"
        size={buttonSize}
        label={t('thread.options')}
        onPress={onOpenOptions}
      />
    </View>
  );
}

/**
 * The minimum width of 0 lets the name area become narrower than its content, so a long name is
 * cut to one line instead of pushing the buttons out. The name can shrink as well, which leaves
 * room for the badge beside it.
 */
const useStyles = makeStyles((c, type) => ({
  row: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 4 },
  wideRow: { gap: 6, paddingHorizontal: 8 },
  embeddedRow: { paddingLeft: 24, paddingRight: 16 },
  identity: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 4,
    borderRadius: 16,
  },
  hovered: { backgroundColor: c.tint },
  pill: { alignSelf: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  nameLine: { flexDirection: 'row', alignItems: 'baseline' },
  name: { ...type.name, flexShrink: 1 },
}));
