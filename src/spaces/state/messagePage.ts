import { MESSAGE_PAGE_SIZE, type SpaceMessage, sortMsgs } from '../model/message';

/** The newest messages of a channel, without a gap. */
export interface MessagePage {
  /** Oldest first. */
  items: SpaceMessage[];
  loading: boolean;
  /** The backend may have older messages. */
  hasMore: boolean;
  /** The first load has succeeded or failed. */
  loaded: boolean;
  /** The first load failed and will be retried. */
  failed?: boolean;
}

export const NO_PAGE: MessagePage = { items: [], loading: false, hasMore: false, loaded: false };

export const isStored = ({ pending, failed }: SpaceMessage): boolean => !pending && !failed;

export const holds = (page: MessagePage | undefined, messageId: string): boolean =>
  page?.items.some(({ id }) => id === messageId) ?? false;

/** Whether the page has the stored copy of the message that this device sent with this nonce. */
export const hasArrived = (page: MessagePage, sentNonce: string): boolean =>
  page.items.some(({ nonce }) => nonce === sentNonce);

/**
 * Whether a message is older than the loaded ones. If it were added, the next load of older
 * messages would skip those in between.
 */
export function liesBefore(page: MessagePage | undefined, message: SpaceMessage): boolean {
  const oldest = page?.loaded && page.hasMore ? page.items.find(isStored) : undefined;
  if (!oldest || holds(page, message.id)) return false;
  return message.createdAt < oldest.createdAt;
}

/** Adds a message, or replaces its earlier version in the same place. */
export function withMessage(page: MessagePage, message: SpaceMessage): MessagePage {
  const { items } = message.nonce ? withoutMessage(page, message.nonce) : page;
  return {
    ...page,
    items: holds(page, message.id)
      ? items.map((item) => (item.id === message.id ? message : item))
      : sortMsgs([...items, message]),
  };
}

export const withoutMessage = (page: MessagePage, messageId: string): MessagePage =>
  holds(page, messageId)
    ? { ...page, items: page.items.filter(({ id }) => id !== messageId) }
    : page;

/** Messages that events changed during a request, by id. Null if the message was deleted. */
export type Changes = Map<string, SpaceMessage | null>;

/** Keeps messages that were sent or arrived during the request. */
export function withFirstPage(
  page: MessagePage,
  fetched: SpaceMessage[],
  changes: Changes,
  limit = MESSAGE_PAGE_SIZE,
): MessagePage {
  const first = loadedFrom(fetched, changes, limit);
  const meanwhile = page.items.filter(
    (item) =>
      !holds(first, item.id) &&
      !hasArrived(first, item.id) &&
      !(isStored(item) && liesBefore(first, item)),
  );
  return { ...first, items: sortMsgs([...first.items, ...meanwhile]) };
}

/**
 * Drops the stored messages of `before` that were not fetched again, because some may be deleted.
 */
export function withReloadedPage(
  page: MessagePage,
  before: SpaceMessage[],
  fresh: { fetched: SpaceMessage[]; limit: number },
  changes: Changes,
): MessagePage {
  const stale = new Set(before.filter(isStored).map(({ id }) => id));
  const rest = { ...page, items: page.items.filter(({ id }) => !stale.has(id)) };
  return withFirstPage(rest, fresh.fetched, changes, fresh.limit);
}

export function withOlderPage(
  page: MessagePage,
  fetched: SpaceMessage[],
  changes: Changes,
): MessagePage {
  const older = loadedFrom(fetched, changes);
  const known = page.items.filter(({ id }) => !hasArrived(older, id));
  return { ...older, items: [...older.items.filter(({ id }) => !holds(page, id)), ...known] };
}

const loadedFrom = (
  fetched: SpaceMessage[],
  changes: Changes,
  limit = MESSAGE_PAGE_SIZE,
): MessagePage => ({
  items: fetched.flatMap((item) => (changes.has(item.id) ? (changes.get(item.id) ?? []) : item)),
  loading: false,
  hasMore: fetched.length >= limit,
  loaded: true,
});
