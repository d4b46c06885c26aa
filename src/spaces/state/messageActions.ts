/*
 * Loads, sends, retries, discards and marks messages in the channel pages of the store. Fetches
 * and sends run inside withChanges, which records message events that come in meanwhile; the
 * helpers of messagePage then merge both, so a late response does not undo a newer event.
 * changePage writes a result only while the backend that was asked is still the current one. A
 * message on its way sits in the page with its nonce as id until the stored copy takes its place.
 * The loading flag allows one load per channel at a time, and a reload requested meanwhile waits
 * in a set.
 */
import { generateUUID, isRefusal } from '@/core/backend';
import { LAST_MOMENTS_MS } from '@/core/sendingTimes';
import { serverNow } from '@/core/serverClock';
import { failureText } from '../backend/refusals';
import type { OutgoingMessage, SpacesBackend } from '../backend/spacesBackend';
import { MESSAGE_PAGE_SIZE, messageOf, readUpTo, type SpaceMessage } from '../model/message';
import { dropPicked } from './files/dropPicked';
import {
  type Changes,
  hasArrived,
  holds,
  isStored,
  type MessagePage,
  NO_PAGE,
  withFirstPage,
  withMessage,
  withOlderPage,
  withoutMessage,
  withReloadedPage,
} from './messagePage';
import { findChannel, findSpaceOfChannel } from './spacesState';
import type { MessageActions, Store } from './storeShape';
import { tryAgain } from './tryAgain';
import { forgetArrived, forgetUnsent, keepUnsent } from './unsentStore';

/** The server returns no more messages at once. Scrolling loads older ones again. */
const MOST_RELOADED = 500;

export function messageActions(store: Store): MessageActions {
  const { getState: get, setState: set } = store;

  /** Channels to reload once their current load has finished. */
  const outdated = new Set<string>();

  // Reads the other pages inside the update, so changes made to them during a request are kept.
  const setPage = (channelId: string, page: MessagePage) =>
    set(({ messages }) => ({ messages: { ...messages, [channelId]: page } }));

  /**
   * Changes a page after a response. Returns false if the account has changed or the channel is
   * gone.
   */
  function changePage(
    backend: SpacesBackend,
    channelId: string,
    change: (page: MessagePage) => MessagePage,
  ): boolean {
    const page = get().backend === backend && get().messages[channelId];
    if (page) setPage(channelId, change(page));
    // Must follow setPage, because a reload that still finds loading set only puts the channel
    // back in the set. That happens when a send finishes during a load. Several requests to reload
    // end in one.
    if (page && outdated.delete(channelId)) void get().reloadMessages(channelId);
    return Boolean(page);
  }

  async function send(outgoing: OutgoingMessage) {
    const { backend, me, messages } = get();
    if (!backend || !me) return;
    // The nonce becomes the id and is not passed on as a field, because hasArrived takes an item
    // with that field for the stored copy.
    const { nonce, ...fields } = outgoing;
    const { channelId } = fields;
    const waiting = messageOf({
      ...fields,
      id: nonce,
      spaceId: findSpaceOfChannel(get(), channelId) ?? '',
      authorId: me.id,
      createdAt: new Date(serverNow()).toISOString(),
      pending: true,
    });
    // On a retry the failed copy has the same id, so it is removed and the message moves to the
    // end. A channel without a page starts from NO_PAGE, whose loaded is false, so loadMessages
    // still fetches it.
    const page = withoutMessage(messages[channelId] ?? NO_PAGE, nonce);
    setPage(channelId, { ...page, items: [...page.items, waiting] });
    keepUnsent(waiting);
    try {
      const [stored, changes] = await withChanges(backend, () => backend.sendMessage(outgoing));
      // Runs even if the account has changed since, because the message is stored either way.
      forgetUnsent(nonce);
      changePage(backend, channelId, (page) => {
        const rest = withoutMessage(page, nonce);
        // Its event may have arrived before the response, followed by a reaction or its deletion.
        const isKnown = holds(rest, stored.id) || changes.get(stored.id) === null;
        // A copy that came by event may be newer than the response, so it stays.
        return isKnown ? rest : withMessage(rest, stored);
      });
      // The local backend keeps the picked copy as the attachment.
      if (backend.kind !== 'local') void dropPicked(waiting.attachments);
    } catch (error) {
      const failed = { ...waiting, pending: false, failed: true };
      const page = get().messages[channelId];
      // The request can fail although the server stored the message. If its event has already
      // arrived, a failed copy would show the message twice.
      if (get().backend !== backend || (page && hasArrived(page, nonce))) return;
      changePage(backend, channelId, (page) => withMessage(page, failed));
      // Closing the page also aborts the request. Wait before storing the message as failed,
      // because a message that is stored as pending is sent again at the next start.
      const keepFailed = () => {
        // Reads the page again, because during the wait the person may have retried or discarded
        // the message.
        const { items = [] } = get().messages[channelId] ?? {};
        if (items.some(({ id, failed }) => id === nonce && failed)) keepUnsent(failed);
      };
      if (isRefusal(error)) keepFailed();
      else setTimeout(keepFailed, LAST_MOMENTS_MS);
      get().toast(failureText(error, 'Message failed to send'));
    }
  }

  return {
    async loadMessages(channelId) {
      const { backend, messages } = get();
      const { items, loading, loaded, failed } = messages[channelId] ?? NO_PAGE;
      // Comes before the check below, so it also runs for a channel that is already loaded.
      backend?.watchChannel(channelId);
      if (!backend || loading || (loaded && !failed)) return;
      setPage(channelId, { items, loading: true, hasMore: true, loaded: false });
      try {
        const [fetched, changes] = await fetchPage(backend, channelId);
        changePage(backend, channelId, (page) => withFirstPage(page, fetched, changes));
      } catch (error) {
        // Messages waiting to be sent stay in the page. With hasMore false from NO_PAGE, loadOlder
        // does nothing until a reload succeeds.
        const isWanted = changePage(backend, channelId, ({ items }) => ({
          ...NO_PAGE,
          items,
          loaded: true,
          failed: true,
        }));
        if (!isWanted) return;
        get().toast(failureText(error, 'Could not load messages'));
        // Opening the channel again may already have loaded it.
        tryAgain(
          store,
          channelId,
          () => get().messages[channelId]?.failed && get().reloadMessages(channelId),
        );
      }
    },

    async reloadMessages(channelId) {
      const { backend, messages } = get();
      const page = messages[channelId];
      if (!backend || !page) return;
      if (page.loading) return void outdated.add(channelId);
      // The extra page leaves room for messages missed since the last load. A page of 600 is
      // fetched again with a limit of 500; if 500 come back, hasMore is true and the older 100
      // load on scrolling.
      const limit = Math.min(page.items.length + MESSAGE_PAGE_SIZE, MOST_RELOADED);
      setPage(channelId, { ...page, loading: true });
      try {
        const [fetched, changes] = await fetchPage(backend, channelId, undefined, limit);
        // Passes the items from before the request, so only those can be dropped as stale and
        // later arrivals stay.
        changePage(backend, channelId, (now) =>
          withReloadedPage(now, page.items, { fetched, limit }, changes),
        );
      } catch {
        if (changePage(backend, channelId, (now) => ({ ...now, loading: false })))
          tryAgain(store, channelId, () => get().reloadMessages(channelId));
      }
    },

    async loadOlder(channelId) {
      const { backend, messages } = get();
      const page = messages[channelId];
      if (!backend || !page?.hasMore || page.loading) return;
      setPage(channelId, { ...page, loading: true });
      try {
        // Items are oldest first, so this finds the oldest stored one. Unsent messages are skipped
        // because their id is only a nonce.
        const [fetched, changes] = await fetchPage(backend, channelId, page.items.find(isStored));
        changePage(backend, channelId, (page) => withOlderPage(page, fetched, changes));
      } catch {
        // Scrolling up retries.
        changePage(backend, channelId, (page) => ({ ...page, loading: false }));
      }
    },

    sendMessage: (channelId, content, replyToId = null, attachments = []) =>
      send({ channelId, content, replyToId, attachments, nonce: generateUUID() }),

    async retryMessage(channelId, messageId) {
      const message = get().messages[channelId]?.items.find(({ id }) => id === messageId);
      // send marks the message as pending at once, so a second call during the retry ends here.
      if (!message?.failed) return;
      const { content, replyToId, attachments } = message;
      // The server may have stored the first attempt although its response was lost. With the same
      // nonce it doesn't store the message twice.
      await send({ channelId, content, replyToId, attachments, nonce: messageId });
    },

    discardMessage(channelId, messageId) {
      const page = get().messages[channelId];
      const message = page?.items.find(({ id }) => id === messageId);
      if (!page || !message?.failed) return;
      setPage(channelId, withoutMessage(page, messageId));
      forgetUnsent(messageId);
      void dropPicked(message.attachments);
    },

    markUnread(channelId, messageId) {
      const { messages, readStates } = get();
      const stored = messages[channelId]?.items.filter(isStored) ?? [];
      // With a, b and c stored, marking b gives a as last read, and marking a gives null. An
      // unknown id also gives null, since -1 - 1 is no valid index.
      const before = stored[stored.findIndex(({ id }) => id === messageId) - 1];
      const read = { channelId, lastReadMessageId: before?.id ?? null, mentionCount: 0 };
      set({ readStates: { ...readStates, [channelId]: read } });
    },

    ack(channelId) {
      const { backend, messages, readStates } = get();
      const lastId =
        findChannel(get(), channelId)?.lastMessageId ??
        messages[channelId]?.items.findLast(isStored)?.id;
      const read = readStates[channelId];
      // Skips the request when nothing would change. Mentions left over still need one, even if
      // the last id is the same.
      if (!lastId || (read?.lastReadMessageId === lastId && read.mentionCount === 0)) return;
      set({ readStates: { ...readStates, [channelId]: readUpTo(channelId, lastId) } });
      // Ignore errors. At worst the channel is unread again after the next start.
      backend?.ackChannel(channelId, lastId).catch(() => {});
    },
  };
}

const fetchPage = (
  backend: SpacesBackend,
  channelId: string,
  before?: SpaceMessage,
  limit = MESSAGE_PAGE_SIZE,
) =>
  withChanges(backend, async () => {
    const page = await backend.fetchMessages(channelId, before?.id ?? null, limit);
    forgetArrived(page);
    return page;
  });

/** Returns the response together with the messages that events changed during the request. */
async function withChanges<Answer>(
  backend: SpacesBackend,
  ask: () => Promise<Answer>,
): Promise<[Answer, Changes]> {
  const changes: Changes = new Map();
  // Subscribes before asking, so no event between request and response is missed. A later event
  // for the same id replaces the earlier one.
  const stop = backend.subscribe((event) => {
    if (event.type === 'message.upsert') changes.set(event.message.id, event.message);
    if (event.type === 'message.remove') changes.set(event.messageId, null);
  });
  try {
    // The await keeps the subscription open until the answer is there, and finally ends it on
    // failure too.
    return [await ask(), changes];
  } finally {
    stop();
  }
}
