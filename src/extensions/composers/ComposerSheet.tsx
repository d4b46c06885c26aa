import type { ReactNode } from 'react';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { Button } from '@/ui/Button';
import { confirmAction } from '@/ui/dialogs';
import { ScrollArea } from '@/ui/ScrollArea';
import { Sheet } from '@/ui/Sheet';
import { useAction } from '@/ui/useAction';
import { useLayout } from '@/ui/useLayout';

/** Props of the four card composers. Each is mounted only while open, so it keeps no old input. */
export interface CardComposerProps {
  conversationId: string;
  replyTo: MessageRecord | null;
  onSent: () => void;
  onClose: () => void;
}

interface ComposerSheetProps extends Pick<CardComposerProps, 'onSent' | 'onClose'> {
  title: string;
  sendLabel?: string;
  /** Null while the form is incomplete or invalid. */
  send: (() => Promise<void>) | null;
  /** Something was typed, so closing the sheet asks for confirmation. */
  isBegun?: boolean;
  children: ReactNode;
}

/**
 * A sheet whose send button is always visible. If sending fails, the sheet stays open and keeps
 * what was typed.
 */
export function ComposerSheet(props: ComposerSheetProps) {
  const { title, sendLabel, send, isBegun = false, onSent, onClose, children } = props;
  const t = useT();
  const { height } = useLayout();
  const { isBusy, runAlone } = useAction();

  async function sendAndClose() {
    await send?.();
    onSent();
    onClose();
  }

  const askToClose = () =>
    confirmAction({
      title: t('attach.discardTitle'),
      message: t('attach.discardBody'),
      confirmLabel: t('common.delete'),
      destructive: true,
      onConfirm: onClose,
    });

  return (
    <Sheet visible title={title} onClose={isBegun ? askToClose : onClose}>
      <ScrollArea style={{ maxHeight: height * 0.64 }} contentContainerStyle={{ gap: 14 }}>
        {children}
      </ScrollArea>
      <Button
        icon="send"
        label={sendLabel ?? t('thread.send')}
        disabled={!send}
        loading={isBusy}
        onPress={() => runAlone('attach.sendFailed', sendAndClose)}
      />
    </Sheet>
  );
}
