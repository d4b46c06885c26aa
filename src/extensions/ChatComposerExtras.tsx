import { type ComponentRef, useRef, useState } from 'react';
import { View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import type { UserSummary } from '@/core/storage/conversationRecord';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { EmojiPicker } from '@/media/pickers/emoji/EmojiPicker';
import { GifPicker } from '@/media/pickers/gifs/GifPicker';
import { gifService } from '@/media/pickers/gifs/gifService';
import { PanelFrame, type Place } from '@/media/pickers/PanelFrame';
import { type PanelTab, PanelTabs } from '@/media/pickers/PanelTabs';
import { StickerPicker } from '@/media/pickers/stickers/StickerPicker';
import { stickerService } from '@/media/pickers/stickers/stickerService';
import { useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { useLayout } from '@/ui/useLayout';
import { MiniAppButton } from './miniApps/MiniAppButton';
import { PaymentComposer } from './payments/PaymentComposer';

interface ChatComposerExtrasProps {
  conversationId: string;
  /** The other person, only in a direct chat. */
  otherUser?: UserSummary;
  /** The message that a sent sticker or GIF replies to. */
  replyTo: MessageRecord | null;
  onSent: () => void;
  disabled: boolean;
  onEmoji: (emoji: string) => void;
  /** Text of the message field. On a phone, the panel shows it because it covers the field. */
  draft: string;
  /** Deletes the last character of the draft. */
  onBackspace: () => void;
  /** Called before the panel opens. The panel later restores the focus that it finds then. */
  onOpen: () => void;
}

/** The tab that was selected last. The panel of the next chat opens with it. */
let lastTab: PanelTab = 'emoji';

/** The buttons beside the text field, for emoji, stickers, GIFs, payments and mini apps. */
export function ChatComposerExtras({
  conversationId,
  otherUser,
  replyTo,
  onSent,
  disabled,
  onEmoji,
  draft,
  onBackspace,
  onOpen,
}: ChatComposerExtrasProps) {
  const t = useT();
  const { c } = useTheme();
  const userId = useAuthStore(({ user }) => user?.id);
  const isDemo = useAuthStore((state) => state.isDemo);
  const button = useRef<ComponentRef<typeof View>>(null);
  const [isOpen, setOpen] = useState(false);
  const { isWide } = useLayout();
  const [buttonAt, setButtonAt] = useState<Place | null>(null);
  const [tab, setTab] = useState(lastTab);
  if (!userId) return null;

  const popoverAt = isWide ? buttonAt : null;

  function open() {
    onOpen();
    button.current?.measureInWindow((x, y) => {
      setButtonAt(x === 0 && y === 0 ? null : { x, y });
      setOpen(true);
    });
  }

  const close = () => setOpen(false);

  function done() {
    close();
    onSent();
  }

  const sending = (work: Promise<void>) => work.then(done);

  return (
    <>
      <MiniAppButton conversationId={conversationId} userId={otherUser?.id} />
      <View ref={button} collapsable={false}>
        <IconButton
          icon="smile"
          label={t('stickers.extras')}
          size={40}
          color={c.muted}
          disabled={disabled}
          onPress={open}
        />
      </View>
      <PanelFrame
        visible={isOpen}
        label={t('stickers.extras')}
        onClose={close}
        buttonAt={popoverAt}
      >
        <PanelTabs
          selected={tab}
          onSelect={(next) => {
            lastTab = next;
            setTab(next);
          }}
        />
        {tab === 'emoji' && (
          <EmojiPicker
            onPick={onEmoji}
            draft={popoverAt ? undefined : draft}
            onBackspace={onBackspace}
          />
        )}
        {tab === 'stickers' && (
          <StickerPicker
            userId={userId}
            isDemo={isDemo}
            onSend={(item) => sending(stickerService.send(conversationId, item, replyTo))}
            onSendKlipy={
              isDemo
                ? undefined
                : (item, query) =>
                    sending(gifService.sendSticker(conversationId, item, replyTo, query))
            }
          />
        )}
        {tab === 'gifs' && (
          <GifPicker
            isDemo={isDemo}
            onSend={(item, query) => sending(gifService.send(conversationId, item, replyTo, query))}
          />
        )}
        {tab === 'pay' && (
          <PaymentComposer conversationId={conversationId} otherUser={otherUser} onDone={done} />
        )}
      </PanelFrame>
    </>
  );
}
