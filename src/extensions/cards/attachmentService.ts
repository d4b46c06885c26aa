import { requireSession } from '@/core/auth/session';
import type { ContactCard, EventCard, LocationCard, PollCard } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { cleanPhone, parseContact } from '@/messages/cards/contactCard';
import { type EventAnswer, parseEvent } from '@/messages/cards/event';
import type { CardPayload } from '@/messages/cards/extensionPayload';
import { parseLocation } from '@/messages/cards/location';
import { parsePoll } from '@/messages/cards/poll';
import { messageRepository } from '@/messages/messageRepository';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import {
  hasAddressBook,
  offerNewEntry,
  pickEntry,
  requestAddressBook,
} from '@/platform/system/addressBook';
import { describePlace, readPosition } from '@/platform/system/position';

type ReplyTo = MessageRecord | null | undefined;

const MAX_ADDRESS = 256;

/**
 * Sends polls, locations, contacts and events, and the votes and answers to them. Each card is
 * passed as it was typed, and is cleaned and checked here.
 */
export const attachmentService = {
  async sendPoll(conversationId: string, typed: PollCard, replyTo?: ReplyTo) {
    const poll = parsePoll(typed);
    if (!poll) throw new Error('A poll needs a question and at least two different options.');
    await send(conversationId, { t: 'poll', poll }, replyTo);
  },

  async sendLocation(conversationId: string, typed: LocationCard, replyTo?: ReplyTo) {
    const loc = parseLocation(typed);
    if (!loc) throw new Error('That location is not valid.');
    await send(conversationId, { t: 'location', loc }, replyTo);
  },

  async sendContact(conversationId: string, typed: ContactCard, replyTo?: ReplyTo) {
    const contact = parseContact({ ...typed, phones: typed.phones.map(cleanPhone) });
    if (!contact) throw new Error('A contact needs a name and a phone number or e-mail address.');
    await send(conversationId, { t: 'contact', contact }, replyTo);
  },

  async sendEvent(conversationId: string, typed: EventCard, replyTo?: ReplyTo) {
    const event = parseEvent(typed);
    if (!event) throw new Error('An event needs a name and a start time.');
    await send(conversationId, { t: 'event', event }, replyTo);
  },

  /** `opts` are the ids of all chosen options. An empty list withdraws the vote. */
  async vote({ id: target, conversationId }: MessageRecord, opts: string[]) {
    const control = { t: 'poll_vote', target, opts } as const;
    await messageRepository.sendControl(requireSession(), conversationId, control);
  },

  /** Null withdraws the answer. */
  async rsvp({ id: target, conversationId }: MessageRecord, r: EventAnswer | null) {
    const control = { t: 'event_rsvp', target, r } as const;
    await messageRepository.sendControl(requireSession(), conversationId, control);
  },

  async currentLocation(): Promise<LocationCard> {
    const position = await readPosition();
    if (!position) throw new Error('Allow location access to share where you are.');
    // Without an address, send only the position.
    const parts = await describePlace(position).catch(() => []);
    const address = [...new Set(parts.filter(Boolean))].join(', ').slice(0, MAX_ADDRESS);
    return { ...position, address: address || undefined };
  },

  /** Returns null if the person chooses nobody, or there is no address book. */
  async pickContact(): Promise<ContactCard | null> {
    if (!hasAddressBook()) return null;
    // Android returns the chosen contact's phone numbers only to apps that may read all contacts.
    if (!(await requestAddressBook()).granted)
      throw new Error('Allow contacts access to choose a contact.');
    const entry = await pickEntry();
    return entry && { ...entry, name: entry.name.trim() || entry.phones[0] || 'Contact' };
  },

  async saveContact(contact: ContactCard) {
    if (hasAddressBook() && !(await requestAddressBook()).granted)
      throw new Error('Allow contacts access to save this contact.');
    await offerNewEntry(contact);
  },
};

/** A card that could not be sent stays in the chat, where the person can send it again. */
async function send(conversationId: string, payload: CardPayload, replyTo: ReplyTo) {
  const { status, refusal } = await useMessagesStore
    .getState()
    .send(conversationId, payload, { replyTo });
  if (status === 'failed')
    throw new Error(refusal ?? 'Not sent. Check your connection and try again.');
}
