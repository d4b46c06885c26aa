/*
 * Checks polls, applies votes to them and counts the result. Votes are kept per person with their
 * time, and `applyPollVote` returns a new record without changing the old one. `tallyPoll` counts
 * afresh from that record, and `pollWinners` reads the winners from its tally. Counting relies on
 * what `parsePoll` ensures: at least two options with distinct ids.
 */
import { serverNow } from '@/core/serverClock';
import type { PollCard, PollVotes } from '@/core/storage/messageExt';
import { isAfter, toMillis } from '../format/times';
import { isObject, matches, timeOf, trimmedTextOf } from '../format/untrusted';

export interface PollTally {
  /** The ids of the people who chose an option, by option id. */
  voters: Map<string, string[]>;
  /**
   * Counts people, so someone who chose three options is counted once.
   */
  totalVoters: number;
  /** The number of votes for the leading options. */
  max: number;
}

export const MAX_POLL_QUESTION = 255;
export const MAX_POLL_OPTION = 100;
export const MIN_POLL_OPTIONS = 2;
export const MAX_POLL_OPTIONS = 12;
export const MAX_POLL_DURATION_MS = 31 * 86_400_000;
export const POLL_OPTION_ID = /^[a-z\d]{1,8}$/;

/** No poll ended before this time, so earlier ends are ignored. */
const FIRST_END_MS = Date.UTC(2026, 0);
/**
 * Tolerance added to the longest duration, for clocks that disagree.
 */
const CLOCK_DIFFERENCE_MS = 86_400_000;

/**
 * The server's time is the default because a phone's clock can be months behind, which would make
 * a valid end look too far away.
 */
export function parsePoll(value: unknown, now = serverNow()): PollCard | null {
  if (!isObject(value)) return null;
  const q = trimmedTextOf(value.q, MAX_POLL_QUESTION);
  const opts = parseOptions(value.opts);
  if (!q || !opts) return null;
  return { q, opts, multi: value.multi === true, ends: parseEnd(value.ends, now) };
}

/** Returns null when the vote does not count. */
export function applyPollVote(
  poll: PollCard,
  votes: PollVotes,
  optionIds: string[],
  voterId: string,
  at: string,
): PollVotes | null {
  const earlier = votes[voterId];
  // An older vote that arrives late must not replace a newer one. The times are compared as text,
  // so they need to share one format.
  if (earlier && earlier.at > at) return null;
  if (poll.ends && isAfter(at, poll.ends)) return null;
  const opts = [...new Set(optionIds)];
  // An empty list passes and is stored with its time, so a vote that was taken back also blocks
  // older ones that arrive later.
  if (!opts.every((id) => poll.opts.some((option) => option.id === id))) return null;
  if (opts.length > 1 && !poll.multi) return null;
  return { ...votes, [voterId]: { opts, at } };
}

export function tallyPoll(poll: PollCard, votes: PollVotes): PollTally {
  // Empty lists are votes that were taken back, and they do not count as voters.
  const given = Object.entries(votes).filter(([, vote]) => vote.opts.length > 0);
  const votersOf = (id: string) =>
    given.filter(([, vote]) => vote.opts.includes(id)).map(([voterId]) => voterId);
  const voters = new Map(poll.opts.map(({ id }) => [id, votersOf(id)]));
  const max = Math.max(...[...voters.values()].map((ids) => ids.length));
  return { voters, totalVoters: given.length, max };
}

/**
 * A poll has ended from the exact moment of its end.
 */
export const pollEnded = (poll: PollCard, now = Date.now()): boolean => toMillis(poll.ends) <= now;

/** Several options when they are tied, none when nobody has voted. */
export const pollWinners = (poll: PollCard, { voters, max }: PollTally): PollCard['opts'] =>
  max === 0 ? [] : poll.opts.filter(({ id }) => voters.get(id)?.length === max);

/** Contains the option's position, so that the ids within a poll are unique. */
export const newOptionId = (index: number): string =>
  `o${index.toString(36)}${Math.random().toString(36).slice(2, 5)}`;

function parseOptions(value: unknown): PollCard['opts'] | null {
  if (!Array.isArray(value)) return null;
  if (value.length < MIN_POLL_OPTIONS || value.length > MAX_POLL_OPTIONS) return null;
  const opts = value.flatMap((option) => parseOption(option) ?? []);
  const ids = new Set(opts.map(({ id }) => id));
  // An invalid option was dropped above and a repeated id counts once, so either makes the set
  // smaller than the input. Three options with one blank text give 2, not 3, and the poll is
  // refused.
  return ids.size === value.length ? opts : null;
}

function parseOption(value: unknown): PollCard['opts'][number] | null {
  if (!isObject(value)) return null;
  const text = trimmedTextOf(value.text, MAX_POLL_OPTION);
  return text && matches(value.id, POLL_OPTION_ID) ? { id: value.id, text } : null;
}

function parseEnd(value: unknown, now: number): string | undefined {
  const ends = timeOf(value);
  const ms = toMillis(ends);
  // An unlikely end is dropped, but the poll stays valid and then has no end.
  const isLikely = ms > FIRST_END_MS && ms < now + MAX_POLL_DURATION_MS + CLOCK_DIFFERENCE_MS;
  return isLikely ? ends : undefined;
}
