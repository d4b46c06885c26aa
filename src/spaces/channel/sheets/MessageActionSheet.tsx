/*
 * Lists what the user can do with one message. The rules for the message, the user's id and the
 * channel permissions decide which entries appear, and developer mode adds copying the id. Every
 * entry closes the sheet first and then acts, so the actions must not depend on the sheet still
 * being there. Pinning and deleting therefore live outside the component and work straight on the
 * store.
 */
import { Text, View } from 'react-native';
import { t as translate, useT } from '@/i18n/translate';
import { confirmAction } from '@/ui/confirmAction';
import { Hoverable } from '../../kit/Hoverable';
import { Ico } from '../../kit/Ico';
import { MenuItem } from '../../kit/MenuItem';
import { Sheet } from '../../kit/Sheet';
import { setString } from '../../kit/setString';
import { spacesStyles } from '../../kit/tokens';
import type { SpaceMessage } from '../../model/message';
import { useChannelPerms, useMyId } from '../../state/selectors';
import { useSpacesPrefs } from '../../state/spacesPrefs';
import { useSpacesStore } from '../../state/spacesStore';
import { QUICK_REACTIONS, type RowHandlers, toggleReaction } from '../messages/rowHandlers';
import { actionsFor } from './messageActionRules';

interface MessageActionSheetProps {
  message: SpaceMessage;
  /**
   * Asked in addition to the message's own rules: the thread entry needs both.
   */
  canThread: boolean;
  handlers: RowHandlers;
  onEdit: (message: SpaceMessage) => void;
  onClose: () => void;
}

export function MessageActionSheet({
  message,
  canThread,
  handlers,
  onEdit,
  onClose,
}: MessageActionSheetProps) {
  const t = useT();
  const styles = useStyles();
  const { id, spaceId, channelId, content, pinned } = message;
  // Decides visibility only, entry by entry. The hooks are called in the arguments, so they still
  // run on every render in the same order.
  const may = actionsFor(message, useMyId(), useChannelPerms(spaceId, channelId));
  const isDeveloper = useSpacesPrefs((prefs) => prefs.developerMode);
  const markUnread = useSpacesStore((state) => state.markUnread);
  // Builds a press handler that closes and then acts on the message. The order matters for entries
  // that open another sheet: the parent keeps one value for the open sheet, so closing afterwards
  // would wipe out the edit sheet that onEdit has just set.
  const closing = (act: (message: SpaceMessage) => unknown) => () => {
    onClose();
    act(message);
  };

  return (
    <Sheet visible onClose={onClose}>
      {may.react && (
        <View style={styles.reactions}>
          {QUICK_REACTIONS.map((emoji) => (
            <Hoverable
              key={emoji}
              aria-label={t('thread.react', { emoji })}
              onPress={closing(() => toggleReaction(message, emoji))}
              style={styles.reaction}
            >
              <Text allowFontScaling={false} style={styles.emoji}>
                {emoji}
              </Text>
            </Hoverable>
          ))}
          <Hoverable
            aria-label={t('spaces.msg.moreReactions')}
            onPress={closing(handlers.onPickReaction)}
            style={styles.reaction}
          >
            <Ico name="happy-outline" size={22} />
          </Hoverable>
        </View>
      )}
      {may.reply && (
        <MenuItem
          icon="arrow-undo-outline"
          label={t('spaces.msg.reply')}
          onPress={closing(handlers.onReply)}
        />
      )}
      {may.thread && canThread && (
        <MenuItem
          icon="chatbubbles-outline"
          label={t('spaces.msg.createThread')}
          onPress={closing(handlers.onCreateThread)}
        />
      )}
      {may.edit && (
        <MenuItem icon="create-outline" label={t('spaces.msg.edit')} onPress={closing(onEdit)} />
      )}
      {may.pin && (
        <MenuItem
          icon="pin-outline"
          label={t(pinned ? 'spaces.msg.unpin' : 'spaces.msg.pin')}
          onPress={closing(togglePin)}
        />
      )}
      {may.copy && (
        <MenuItem
          icon="copy-outline"
          label={t('spaces.msg.copy')}
          onPress={closing(() => setString(content, t('spaces.msg.copied')))}
        />
      )}
      {isDeveloper && (
        <MenuItem
          icon="copy-outline"
          label={t('spaces.msg.copyId')}
          onPress={closing(() => setString(id, t('spaces.msg.idCopied')))}
        />
      )}
      {may.markUnread && (
        <MenuItem
          icon="mail-unread-outline"
          label={t('spaces.msg.markUnread')}
          onPress={closing(() => markUnread(channelId, id))}
        />
      )}
      {may.delete && (
        <MenuItem
          danger
          icon="trash-outline"
          label={t('spaces.msg.delete')}
          onPress={closing(askAndDelete)}
        />
      )}
    </Sheet>
  );
}

/**
 * Both the request and the notice come from the state before the change: a pinned message sends
 * false and reports that it was unpinned. It uses the plain translate function and getState
 * because hooks work only while rendering.
 */
const togglePin = ({ id, channelId, pinned }: SpaceMessage) =>
  useSpacesStore
    .getState()
    .run(
      (backend) => backend.setPinned(id, channelId, !pinned),
      translate(pinned ? 'spaces.msg.unpinned' : 'spaces.msg.pinned'),
    );

/**
 * Runs after the sheet has closed, so the question appears over the channel and not over the menu.
 */
async function askAndDelete({ id, channelId, failed }: SpaceMessage) {
  const { run, discardMessage } = useSpacesStore.getState();
  // A message marked as failed is discarded through the store, with no question and no delete
  // request to the backend.
  if (failed) return discardMessage(channelId, id);
  const isSure = await confirmAction(
    translate('thread.deleteMsgTitle', { count: 1 }),
    translate('spaces.msg.deleteBody'),
    translate('thread.deleteConfirm'),
    true,
  );
  // Answering no leaves the message untouched.
  if (isSure) await run((backend) => backend.deleteMessage(id, channelId));
}

/**
 * The circles are 44 wide but may shrink, so the row of quick reactions fits narrow screens
 * without wrapping.
 */
const useStyles = spacesStyles((S) => ({
  reactions: { paddingBottom: 10, flexDirection: 'row', justifyContent: 'space-between' },
  reaction: {
    flexShrink: 1,
    width: 44,
    height: 44,
    borderRadius: 22,
    backgroundColor: S.bg1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  emoji: { fontSize: 22 },
}));
