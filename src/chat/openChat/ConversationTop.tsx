/*
 * Shows one bar above the messages, with any banners stacked below it. The flags in `messaging`
 * pick the bar: selecting wins over an open search, and the header is what remains. The banners
 * follow the stores and `attaching` instead, so they stay in place whichever bar is shown.
 * Deleting a selection goes through a confirmation before `messaging` is asked to do it.
 */
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { t } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { makeStyles } from '@/theme/ThemeProvider';
import { confirmAction } from '@/ui/dialogs';
import { SelectionBar } from '../SelectionBar';
import { ChatSearchBar } from './ChatSearchBar';
import { TimerBanner, UnreadableBanner, UploadBanner } from './ConversationBanners';
import { ConversationHeader } from './ConversationHeader';
import type { ChatMessaging } from './useChatMessaging';

interface ConversationTopProps {
  conversationId: string;
  messaging: ChatMessaging;
  embedded: boolean;
  typists: string[];
  canWrite: boolean;
  /** Describes the progress of the attachment that is being sent. */
  attaching: string | null;
  onOpenOptions: () => void;
  onCloseSearch: () => void;
}

/** The area above the messages: the selection, search or header bar, then the banners. */
export function ConversationTop({ conversationId, messaging, ...props }: ConversationTopProps) {
  const styles = useStyles();
  const isDemo = useAuthStore((state) => state.isDemo);
  // Zero stands both for a chat that is not in the store and for one without a timer, and the
  // banner is left out in both cases.
  const timerSeconds = useMessagesStore(({ chats }) => chats[conversationId]?.timerSeconds ?? 0);
  // Returns the count and not the filtered list, because `filter` builds a new array on each run
  // and would look like a change on every store update. With three unavailable messages, one of
  // them revoked, the count is 2.
  const unreadable = useMessagesStore(
    ({ chats }) =>
      chats[conversationId]?.messages.filter(
        ({ messageType, revokedAt }) => messageType === 'unavailable' && !revokedAt,
      ).length ?? 0,
  );
  const { selectedMessages, search } = messaging;

  // The order of the checks matters: if both flags are set, the selection bar hides the search
  // bar, which returns when the selection ends. `allStarred` also tests the length, since `every`
  // is true for an empty list.
  function bar() {
    if (messaging.selecting)
      return (
        <SelectionBar
          count={selectedMessages.length}
          allStarred={
            selectedMessages.length > 0 && selectedMessages.every(({ starred }) => starred)
          }
          canForward={selectedMessages.length > 0}
          onCancel={messaging.clearSelection}
          onStar={() => messaging.toggleStar(selectedMessages)}
          onForward={() => messaging.openForward(selectedMessages)}
          onCopy={messaging.copySelection}
          onDelete={() => askToDeleteSelection(messaging)}
        />
      );
    if (messaging.searchOpen)
      return (
        <ChatSearchBar
          query={search.query}
          onChangeQuery={search.setQuery}
          index={search.index}
          total={search.results.length}
          searching={search.searching}
          onOlder={search.older}
          onNewer={search.newer}
          onClose={props.onCloseSearch}
        />
      );
    // The rest props hold all but `conversationId` and `messaging`, so a prop added to this
    // component also reaches the header.
    return <ConversationHeader conversationId={conversationId} {...props} />;
  }

  return (
    <>
      <View style={[styles.bar, props.embedded && styles.embeddedBar]}>{bar()}</View>
      {timerSeconds > 0 && <TimerBanner seconds={timerSeconds} />}
      {unreadable > 0 && !isDemo && (
        <UnreadableBanner conversationId={conversationId} count={unreadable} />
      )}
      {props.attaching && <UploadBanner status={props.attaching} />}
    </>
  );
}

/**
 * The count in the title is the one at the moment the dialog opens, and nothing is deleted until
 * the person confirms.
 */
function askToDeleteSelection({ selectedMessages, deleteSelectionForMe }: ChatMessaging): void {
  confirmAction({
    title: t('thread.deleteMsgTitle', { count: selectedMessages.length }),
    message: t('thread.deleteMeBody'),
    confirmLabel: t('thread.deleteConfirm'),
    destructive: true,
    onConfirm: deleteSelectionForMe,
  });
}

const useStyles = makeStyles((c) => ({
  bar: {
    minHeight: 68,
    justifyContent: 'center',
    borderBottomWidth: 1,
    borderBottomColor: c.line,
    backgroundColor: c.panel,
  },
  embeddedBar: { minHeight: 76 },
}));
