/*
 * Sends payment requests and payments as card messages in a chat, and keeps the person's own UPI
 * profile in secure storage under a key for their account. New cards share one base with a fresh
 * reference, then gain either a UPI address or a gateway link, and leave through one send step
 * that turns a refusal into an exception. A status change is first tried on the stored message and
 * only then sent as a control that names the card's message id. Link calls go through one server
 * function, and a link found to be paid takes the same status path.
 */
import { currentSession, requireSession } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { databaseService } from '@/core/storage/databaseService';
import type { MessageExt, PaymentCard } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import type { PaymentStatusPayload } from '@/messages/cards/extensionPayload';
import { MAX_PAYMENT_NOTE, parsePaymentCard } from '@/messages/cards/paymentCard';
import { applyPaymentUpdate } from '@/messages/cards/paymentStatus';
import { type Fields, readJson } from '@/messages/format/untrusted';
import { messageRepository } from '@/messages/messageRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { randomBytes } from '@/platform/crypto/random';
import { secureStorage } from '@/platform/storage/secureStorage';
import { openApp, openLink } from '@/platform/system/otherApps';
import { callFunction } from '../callFunction';
import {
  generatePaymentRef,
  MAX_UPI_NAME,
  normalizeVpa,
  sanitizeUpiText,
  upiUrlForCard,
} from './upi';

export type PaymentMessage = MessageRecord & { ext: Extract<MessageExt, { t: 'payment' }> };

export interface UpiProfile {
  vpa: string;
  name: string;
}

export interface Payment {
  /**
   * In paise, so ₹250.50 is 25050.
   */
  amountPaise: number;
  note: string;
  /**
   * May be text as typed, because `pay` normalizes it and throws if it is invalid.
   */
  payeeVpa: string;
  payeeName?: string;
  to?: string;
}

const NO_LINK = 'Could not create the payment link';

/**
 * Both the message type and the tag in `ext` must match, so callers can read the card and state
 * without further checks. It accepts null, so a lookup that found nothing can be passed straight
 * in.
 */
export const isPaymentMessage = (message?: MessageRecord | null): message is PaymentMessage =>
  message?.messageType === 'payment' && message.ext?.t === 'payment';

/** No money moves through the app. A card is a message, and its status is what people report. */
export class PaymentService {
  async getMyUpi(): Promise<UpiProfile | null> {
    const session = currentSession();
    const stored = session && (await secureStorage.get(upiProfileKey(session.userId)));
    // `Object` turns null into an empty object, so missing data gives no `vpa` here instead of an
    // exception.
    const { vpa, name } = Object(readJson(stored ?? ''));
    return typeof vpa === 'string' ? { vpa, name: typeof name === 'string' ? name : '' } : null;
  }

  async setMyUpi(address: string, name: string): Promise<UpiProfile> {
    const vpa = normalizeVpa(address);
    if (!vpa) throw new Error('That doesn’t look like a UPI id (for example name@okbank).');
    // The returned profile is what was stored, which can differ from the typed text: "
    // Asha.K@OkBank " becomes "Asha.K@okbank".
    const profile = { vpa, name: sanitizeUpiText(name, MAX_UPI_NAME) };
    await secureStorage.set(upiProfileKey(requireSession().userId), JSON.stringify(profile));
    return profile;
  }

  async clearMyUpi(): Promise<void> {
    await secureStorage.remove(upiProfileKey(requireSession().userId));
  }

  newRef(): string {
    return generatePaymentRef(randomBytes);
  }

  /**
   * Like `pay` and `requestViaLink`, returns the message with the status "failed" if it was not
   * delivered, and throws if the server refused it.
   */
  async requestMoney(conversationId: string, amountPaise: number, note: string, to?: string) {
    const own = await this.getMyUpi();
    if (!own) throw new Error('Add your UPI id in Settings → Payments first.');
    // The card gets its own copy of the address, so a later change of the profile does not alter
    // requests already sent.
    return sendCard(conversationId, {
      ...this.#newCard('request', amountPaise, note, to),
      method: 'upi',
      payeeVpa: own.vpa,
      payeeName: own.name || requireSession().displayName,
    });
  }

  async pay(conversationId: string, { amountPaise, note, payeeVpa, payeeName, to }: Payment) {
    const vpa = normalizeVpa(payeeVpa);
    if (!vpa) throw new Error('Enter a valid UPI id for the person you’re paying.');
    // This only sends the card. The caller opens the UPI app afterwards, with the card from the
    // returned message.
    return sendCard(conversationId, {
      ...this.#newCard('pay', amountPaise, note, to),
      method: 'upi',
      payeeVpa: vpa,
      payeeName: sanitizeUpiText(payeeName ?? '', MAX_UPI_NAME) || undefined,
    });
  }

  async requestViaLink(conversationId: string, amountPaise: number, note: string, to?: string) {
    const { displayName: payeeName } = requireSession();
    // Build the base once and before the link, so that the gateway gets the same reference and
    // cleaned note as the card. A second call would create another reference.
    const asked = this.#newCard('request', amountPaise, note, to);
    const wish = { amountPaise, description: asked.note ?? '', reference: asked.ref };
    const { shortUrl: linkUrl, linkId } = await askForLink('create', wish, NO_LINK);
    // Run the recipients' check here, because they don't see a card that links to another host.
    const card = parsePaymentCard({ ...asked, method: 'link', payeeName, linkUrl, linkId });
    if (!card) throw new Error(NO_LINK);
    return sendCard(conversationId, card);
  }

  /** The UPI address where the other person last was paid or asked to be paid in this chat. */
  async knownPayee(conversationId: string, otherUserId: string) {
    // The first match wins, which relies on the newest message coming first. The limit counts
    // payments of all chats, so many recent ones elsewhere can push this chat's last address out
    // of reach.
    for (const message of await readPayments(200)) {
      const { card } = message.ext;
      if (message.conversationId !== conversationId || card.method !== 'upi') continue;
      // The sender of a request is its payee, so it must come from the other person. A "pay" card
      // counts only if it is our own and meant for them. One without `to` is taken as theirs, but
      // one with another person's id is skipped.
      const isTheirs =
        card.kind === 'request'
          ? message.senderUserId === otherUserId
          : message.isOwn && (card.to ?? otherUserId) === otherUserId;
      if (isTheirs) return { vpa: card.payeeVpa, name: card.payeeName };
    }
    return null;
  }

  async openUpiApp(card: PaymentCard): Promise<void> {
    // Null for a link card. For a UPI card with an invalid address, amount or reference, this call
    // throws by itself.
    const address = upiUrlForCard(card);
    if (!address) throw new Error('This card has no UPI id.');
    if (await openApp(address)) return;
    throw new Error(
      'No UPI app found. Install a UPI app (BHIM, PhonePe, Google Pay, Paytm…) or scan the QR code from another phone.',
    );
  }

  openLink(card: PaymentCard): void {
    // This calls the imported function, not the method of the same name. A UPI card is ignored
    // without an error.
    if (card.method === 'link') openLink(card.linkUrl);
  }

  async setStatus(
    { id: target, conversationId }: MessageRecord,
    status: PaymentStatusPayload['status'],
    typedRef = '',
    verified?: true,
  ): Promise<void> {
    const session = requireSession();
    // The other person may have changed the payment while a dialog or the UPI app was open.
    const message = await databaseService.getMessage(target);
    if (!isPaymentMessage(message)) return;
    // Keeps ASCII letters, digits, underscores, spaces, slashes and hyphens, at most 64 in all.
    // For example, " 4123#45 " becomes "412345". If nothing is left, the field is undefined.
    const txnRef =
      typedRef
        .trim()
        .replace(/[^\w /-]/g, '')
        .slice(0, 64) || undefined;
    const control = { t: 'payment_status', target, status, txnRef, verified } as const;
    const actor = {
      userId: session.userId,
      isCreator: message.isOwn,
      at: new Date(serverNow()).toISOString(),
    };
    // Try the change locally first, so that one that is not allowed throws before anything is
    // sent.
    if (!applyPaymentUpdate(message.ext.card, message.ext.state, control, actor))
      throw new Error('This payment can’t be changed any more.');
    await messageRepository.sendControl(session, conversationId, control);
  }

  /** The payments of all chats, newest first. */
  history(): Promise<PaymentMessage[]> {
    // The limit applies before the filter in `readPayments`, so fewer than 500 can come back.
    return readPayments(500);
  }

  /** Whether payment links can be used. Never fails. After an error, both values are false. */
  async linkStatus(): Promise<{ configured: boolean; allowed: boolean }> {
    const answer = await askForLink('status', {}, NO_LINK).catch(() => null);
    // Only a real `true` counts, so a missing or odd value in the answer reads as false.
    return { configured: answer?.configured === true, allowed: answer?.allowed === true };
  }

  /** Returns the gateway's status of the link. If that is "paid", marks the card as paid. */
  async checkLink(message: PaymentMessage): Promise<string> {
    const { card, state } = message.ext;
    if (card.method !== 'link' || !card.linkId) throw new Error('Not a payment link');
    const wish = { linkId: card.linkId };
    const { status } = await askForLink('check', wish, 'Could not check the payment');
    // Skip a card that is already paid, so that repeated checks send no further control. The last
    // argument makes the card read "Paid · verified" instead of "Marked as paid". If the update
    // throws, the caller gets that error and not the status.
    if (status === 'paid' && state.status !== 'paid')
      await this.setStatus(message, 'paid', '', true);
    return String(status ?? 'unknown');
  }

  #newCard(kind: PaymentCard['kind'], amountPaise: number, typedNote: string, to?: string) {
    // A note with nothing left after cleaning becomes undefined, not an empty text.
    const note = sanitizeUpiText(typedNote, MAX_PAYMENT_NOTE) || undefined;
    return { ref: this.newRef(), kind, amountPaise, currency: 'INR', note, to } as const;
  }
}

export const paymentService = new PaymentService();

/**
 * The user id in the key keeps the profiles of several accounts on one device apart.
 */
const upiProfileKey = (userId: string) => `halu.${userId}.upi_profile`;

/** Throws if the server refuses the card. Otherwise the UPI app would open for it all the same. */
async function sendCard(conversationId: string, card: PaymentCard): Promise<MessageRecord> {
  const message = await useMessagesStore.getState().send(conversationId, { t: 'payment', card });
  if (message.refusal) throw new Error(message.refusal);
  return message;
}

const askForLink = (action: 'status' | 'create' | 'check', wish: Fields, fallback: string) =>
  callFunction('payment-link', { action, ...wish }, fallback);

/**
 * `limit` is the number of messages read, before those without a payment card are dropped.
 */
const readPayments = async (limit: number): Promise<PaymentMessage[]> =>
  (await databaseService.getMessagesByType('payment', limit)).filter(isPaymentMessage);
