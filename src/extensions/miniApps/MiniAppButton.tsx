import { useState } from 'react';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { useBotInfo } from '../bots/useBotInfo';
import { MiniAppSheet } from './MiniAppSheet';

interface MiniAppButtonProps {
  conversationId: string;
  /** The other user of a direct chat. */
  userId?: string;
}

/** Opens the bot's mini app. Shown only in a chat with a bot that has one. */
export function MiniAppButton({ conversationId, userId }: MiniAppButtonProps) {
  const t = useT();
  const { c } = useTheme();
  const bot = useBotInfo(userId);
  const [isOpen, setOpen] = useState(false);
  if (!bot?.miniAppUrl) return null;
  return (
    <>
      <IconButton
        icon="grid"
        label={t('bots.openApp', { name: bot.name })}
        size={40}
        color={c.muted}
        onPress={() => setOpen(true)}
      />
      <MiniAppSheet
        bot={bot}
        conversationId={conversationId}
        visible={isOpen}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
