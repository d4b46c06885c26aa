/*
 * Wraps a bot's page in a full-screen modal with a header drawn by the app. Requests from the page
 * arrive at `answer`, which passes them to the session or closes the sheet, and the returned
 * outcome goes back to the page. The session belongs to this component and the page to the open
 * modal, so they have different lifetimes.
 */
import { useState } from 'react';
import { KeyboardAvoidingView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { makeStyles, useTheme } from '@/theme/ThemeProvider';
import { IconButton } from '@/ui/IconButton';
import { Icon } from '@/ui/icons/Icon';
import { Modal } from '@/ui/Modal';
import type { BotInfo } from '../bots/botRepository';
import { type BridgeOutcome, type BridgeRequest, httpsOrigin } from './bridge';
import { MiniAppView } from './MiniAppView';
import { MiniAppSession } from './miniAppSession';

interface MiniAppSheetProps {
  bot: BotInfo;
  conversationId: string;
  visible: boolean;
  onClose: () => void;
}

/**
 * Shows a bot's mini app over the chat with the bot. Closing the sheet unloads the page, but keeps
 * the person's consent and the count of sent messages.
 */
export function MiniAppSheet({ bot, conversationId, visible, onClose }: MiniAppSheetProps) {
  const t = useT();
  const { c, type } = useTheme();
  const styles = useStyles();
  const { top, bottom, left, right } = useSafeAreaInsets();
  // Created once and held in state, so it lasts until this component unmounts. A parent that
  // removes the sheet instead of setting `visible` to false would start a new session.
  const [session] = useState(() => new MiniAppSession());
  const url = bot.miniAppUrl;
  // Has to stay below the hooks, which must run in the same order on each render.
  if (!url) return null;

  // Only `close` gets past the two checks, so a method added to `BridgeRequest` would close the
  // sheet unless it is handled before that.
  async function answer(request: BridgeRequest): Promise<BridgeOutcome> {
    if (request.method === 'sendData') return session.sendData(conversationId, request.data);
    if (request.method === 'getUser') return session.getUser(bot);
    onClose();
    return { ok: true, result: null };
  }

  // The modal extends under the system bars, so the content keeps clear of them by padding.
  const clear = { paddingTop: top, paddingBottom: bottom, paddingLeft: left, paddingRight: right };
  // The `visible` condition around `MiniAppView` is what unloads the page on closing. Name and
  // host in the header come from `bot`, not from anything the page reports.
  return (
    <Modal
      visible={visible}
      onRequestClose={onClose}
      aria-label={bot.name}
      animationType="slide"
      statusBarTranslucent
      navigationBarTranslucent
    >
      <KeyboardAvoidingView behavior="padding" style={styles.sheet}>
        <View style={[styles.sheet, clear]}>
          <View style={styles.header}>
            <IconButton icon="close" label={t('bots.closeApp')} onPress={onClose} />
            <View style={styles.names}>
              <Text role="heading" numberOfLines={1} style={type.name}>
                {bot.name}
              </Text>
              {/* Cut a long host at its start, because its end shows who owns it. */}
              <Text numberOfLines={1} ellipsizeMode="head" style={styles.origin}>
                {httpsOrigin(url)?.replace('https://', '')}
              </Text>
            </View>
            <View style={styles.lock}>
              <Icon name="lock" size={15} color={c.success} />
            </View>
          </View>
          {visible && <MiniAppView url={url} title={bot.name} onRequest={answer} />}
        </View>
      </KeyboardAvoidingView>
    </Modal>
  );
}

/**
 * `minWidth: 0` lets the names shrink, so a long host is cut instead of pushing the lock out of
 * the row.
 */
const useStyles = makeStyles((c, type, f) => ({
  sheet: { flex: 1, backgroundColor: c.panel },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    padding: 8,
    paddingRight: 16,
    borderBottomWidth: 1,
    borderColor: c.line,
  },
  names: { flex: 1, minWidth: 0 },
  origin: { ...type.caption, fontFamily: f.mono },
  lock: { padding: 7, borderRadius: 9, backgroundColor: c.successTint },
}));
