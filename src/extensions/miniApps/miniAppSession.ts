import { requireSession } from '@/core/auth/session';
import { t } from '@/i18n/translate';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { getSodium } from '@/platform/crypto/sodium';
import { type DialogButton, showDialog } from '@/platform/system/dialogs';
import type { BotInfo } from '../bots/botRepository';
import { type BridgeOutcome, opaqueUserId } from './bridge';

const MAX_SENDS = 50;
const SEND_PAUSE_MS = 1000;

/**
 * Consent and send limits of a mini app. They apply to one visit to its chat, however often the
 * mini app is opened during it.
 */
export class MiniAppSession {
  /** Keeps the promise, so that a page that asks again doesn't open a second dialog. */
  #consent: Promise<boolean> | undefined;
  #sends = 0;
  #lastSendAt = 0;

  async getUser(bot: BotInfo): Promise<BridgeOutcome> {
    this.#consent ??= askConsent(bot.name);
    if (!(await this.#consent)) return { ok: false, error: 'The user declined' };
    const { userId, displayName } = requireSession();
    const id = opaqueUserId(await getSodium(), userId, bot.userId);
    return { ok: true, result: { displayName, id } };
  }

  async sendData(conversationId: string, data: string, now = Date.now()): Promise<BridgeOutcome> {
    if (this.#sends >= MAX_SENDS || now - this.#lastSendAt < SEND_PAUSE_MS)
      return { ok: false, error: 'Too many messages, slow down' };
    this.#sends++;
    this.#lastSendAt = now;
    const { send } = useMessagesStore.getState();
    const { status } = await send(conversationId, { t: 'bot_data', data });
    if (status === 'failed') return { ok: false, error: 'Message not sent' };
    return { ok: true, result: true };
  }
}

async function askConsent(name: string): Promise<boolean> {
  const refuse: DialogButton = { label: t('bots.dontAllow'), style: 'cancel' };
  const allow: DialogButton = { label: t('bots.allow') };
  const texts = { title: t('bots.consentTitle'), message: t('bots.consentBody', { name }) };
  return (await showDialog({ ...texts, buttons: [refuse, allow] })) === allow;
}
