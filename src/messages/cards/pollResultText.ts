/*
 * Builds the text of a poll's result: the title, the outcome, and a line for each option in the
 * poll's own order. Both functions work from a finished tally.
 */
import type { PollCard } from '@/core/storage/messageExt';
import { type Translate, t } from '@/i18n/translate';
import { type PollTally, pollWinners } from './poll';

/** The text that is sent to the chat when a poll has ended. */
export function pollResultText(poll: PollCard, tally: PollTally): string {
  const votes = poll.opts.map(({ id, text }) => {
    // An option that the tally does not know is shown with no votes.
    const count = tally.voters.get(id)?.length ?? 0;
    return `• ${text} — ${t('attach.votes', { count })}`;
  });
  return [
    t('attach.pollResultTitle', { question: poll.q }),
    pollOutcome(t, poll, tally),
    ...votes,
  ].join('\n');
}

export function pollOutcome(t: Translate, poll: PollCard, tally: PollTally): string {
  const winners = pollWinners(poll, tally);
  if (winners.length === 0) return t('attach.pollNoVotes');
  const option = winners.map(({ text }) => text).join(', ');
  const key = winners.length > 1 ? 'attach.pollTie' : 'attach.pollWinner';
  // Tied options share the same count, so one number serves them all.
  return t(key, { option, count: tally.max });
}
