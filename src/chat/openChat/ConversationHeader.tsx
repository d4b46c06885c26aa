import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { CallButtons } from '@/calls/CallButtons';
import { openProfile } from '@/contacts/openPerson';
import { useAuthStore } from '@/core/auth/authStore';
import type { ConversationRecord } from '@/core/storage/conversationRecord';
import { BotBadge } from '@/extensions/bots/BotBadge';
import { useT } from '@/i18n/translate';
import { usePresence } from '@/messages/presence/usePresence';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { Avatar } from '@/ui/Avatar';
import { goBackOr } from '@/ui/goBackOr';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { fadeIn } from '@/ui/motion/entering';
import { lasting, MotionView } from '@/ui/motion/Motion';
import { OnlineDot } from '@/ui/OnlineDot';
import { Pill } from '@/ui/Pill';
import { Pressy } from '@/ui/Pressy';
import { useLayout } from '@/ui/useLayout';
import { useNow } from '@/ui/useNow';
import { useConversationMute } from '../muteStore';
import { statusText } from './statusText';
import { useConversation } from './useConversation';

interface ConversationHeaderProps {
  conversationId: string;
  /** Beside the list of chats, where nothing lies behind it. */
  embedded: boolean;
  /** Names of those who are typing. */
  typists: string[];
  canWrite: boolean;
  onOpenOptions: () => void;
}

/** Who the conversation is with, and what can be done with it. */
export function ConversationHeader(props: ConversationHeaderProps) {
  const { conversationId, embedded, typists, canWrite, onOpenOptions } = props;
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { conversation, name, isGroup } = useConversation(conversationId);
  const otherUser = conversation?.otherUser;
  const isDemo = useAuthStore((state) => state.isDemo);

  function openIdentity() {
    if (otherUser) openProfile(otherUser.id);
    else if (isGroup && !isDemo)
      router.navigate({ pathname: '/group/[id]', params: { id: conversationId } });
    else onOpenOptions();
  }

  return (
    <View style={[styles.row, embedded && styles.embeddedRow]}>
      {!embedded && (
        <IconButton
          icon="back"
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
          <Text role="heading" numberOfLines={1} style={styles.name}>
            {name}
            <BotBadge userId={conversation?.otherUser?.id} />
          </Text>
          {conversation && <StatusLine conversation={conversation} typists={typists} />}
        </View>
      </Pressy>
      {isWide && <Pill icon="lock" label={t('common.encrypted')} style={styles.pill} />}
      {conversation && <CallButtons conversation={conversation} canWrite={canWrite} />}
      <IconButton icon="more" label={t('thread.options')} onPress={onOpenOptions} />
    </View>
  );
}

interface StatusLineProps {
  conversation: ConversationRecord;
  typists: string[];
}

/** What the others are doing. */
function StatusLine({ conversation, typists }: StatusLineProps) {
  const t = useT();
  const { c } = useTheme();
  const styles = useStyles();
  const presence = usePresence(conversation.otherUser?.id);
  const { isMuted } = useConversationMute(conversation.id);
  const isTyping = typists.length > 0;
  const text = statusText(t, conversation, typists, presence, useNow());

  return (
    <MotionView key={text} style={[styles.status, fadeIn, lasting(220)]}>
      {!isTyping && presence.online && <OnlineDot size={10} cutout={c.panel} />}
      {!isTyping && !presence.online && conversation.otherUser && (
        <Icon name="lock" size={12} color={c.muted} />
      )}
      {isMuted && <Icon name="bellOff" size={12} color={c.muted} />}
      <Text numberOfLines={1} style={[styles.statusText, isTyping && styles.typing]}>
        {text}
      </Text>
    </MotionView>
  );
}

const useStyles = makeStyles((c, type) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 6, paddingHorizontal: 8 },
  embeddedRow: { paddingLeft: 24, paddingRight: 16 },
  identity: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 4,
    borderRadius: 16,
  },
  hovered: { backgroundColor: c.tint },
  pill: { alignSelf: 'center' },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  name: type.name,
  status: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  statusText: { ...type.caption, flexShrink: 1 },
  typing: { color: c.accentText },
}));
