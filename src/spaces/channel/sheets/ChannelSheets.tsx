/*
 * Chooses which sheet to draw over a channel from a single value that the parent holds. Sheets
 * move on by sending the parent a new value, or null to close, so going from the actions to the
 * edit form is just another change of that value. Work on messages and navigation goes through the
 * handlers that the parent supplies.
 */
import type { SpaceChannel } from '../../model/channel';
import type { SpaceMessage } from '../../model/message';
import { type RowHandlers, toggleReaction } from '../messages/rowHandlers';
import { CreateThreadSheet } from './CreateThreadSheet';
import { EditSheet } from './EditSheet';
import { EmojiPicker } from './EmojiPicker';
import { MessageActionSheet } from './MessageActionSheet';
import { PinsSheet, ThreadsSheet } from './PinsAndThreads';

/**
 * The kind decides whether a message comes along. A new thread can start from a message or from
 * none, as when it is created from the list of threads.
 */
export type OpenSheet =
  | { kind: 'actions' | 'reaction' | 'edit'; message: SpaceMessage }
  | { kind: 'newThread'; message?: SpaceMessage }
  | { kind: 'pins' | 'threads' };

interface ChannelSheetsProps {
  sheet: OpenSheet;
  onChange: (sheet: OpenSheet | null) => void;
  channel: SpaceChannel;
  pins: SpaceMessage[];
  canThread: boolean;
  handlers: RowHandlers;
}

/** The sheet that is open over a channel. Only one is open at a time. */
export function ChannelSheets({
  sheet,
  onChange,
  channel,
  pins,
  canThread,
  handlers,
}: ChannelSheetsProps) {
  // Null stands for no sheet, so the parent must stop rendering this component then.
  const onClose = () => onChange(null);
  switch (sheet.kind) {
    case 'actions':
      return (
        <MessageActionSheet
          message={sheet.message}
          canThread={canThread}
          handlers={handlers}
          onEdit={(message) => onChange({ kind: 'edit', message })}
          onClose={onClose}
        />
      );
    case 'reaction':
      return (
        <EmojiPicker
          onClose={onClose}
          onPick={(emoji) => {
            // The picker closes at once and does not wait for the reaction to be sent.
            onClose();
            void toggleReaction(sheet.message, emoji);
          }}
        />
      );
    case 'edit':
      return <EditSheet message={sheet.message} onClose={onClose} />;
    case 'newThread':
      return (
        <CreateThreadSheet
          channel={channel}
          from={sheet.message}
          onClose={onClose}
          onCreated={handlers.onOpenThread}
        />
      );
    case 'pins':
      return (
        <PinsSheet channel={channel} pins={pins} onJumpTo={handlers.onJumpTo} onClose={onClose} />
      );
    // Without the right to create threads, onCreate stays undefined. The new thread opened from
    // here has no starting message.
    case 'threads':
      return (
        <ThreadsSheet
          channel={channel}
          onOpen={handlers.onOpenThread}
          onCreate={canThread ? () => onChange({ kind: 'newThread' }) : undefined}
          onClose={onClose}
        />
      );
  }
}
