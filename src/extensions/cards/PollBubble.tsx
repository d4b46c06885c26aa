/*
 * Draws a poll on which people vote, with a count and a bar for each option. The votes arrive as a
 * prop and are tallied on each render; a press sends the complete new choice, and the card follows
 * when new votes are passed in. useHasEnded watches the end of the poll with a timer. Once that
 * has passed, the options are disabled, the outcome appears and an effect asks for the result to
 * be posted to the chat.
 */
import dayjs from 'dayjs';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import { serverNow } from '@/core/serverClock';
import type { PollCard, PollVotes } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { useT } from '@/i18n/translate';
import { pollEnded, tallyPoll } from '@/messages/cards/poll';
import { pollOutcome } from '@/messages/cards/pollResultText';
import { isUnsent } from '@/messages/format/messageFlags';
import { toMillis } from '@/messages/format/times';
import { useTheme } from '@/theme/ThemeProvider';
import { Icon } from '@/ui/icons/Icon';
import { useAction } from '@/ui/useAction';
import { attachmentService } from './attachmentService';
import { Card, CardHead, CardLink, CardLinks, CardPressable, CardRow, CardText } from './CardParts';
import { useInk } from './cardContext';
import { PeopleSheet } from './PeopleSheet';
import { choiceAfterPress } from './pollChoices';
import { postPollResultOnce } from './postPollResult';

interface PollBubbleProps {
  message: MessageRecord;
  poll: PollCard;
  votes: PollVotes;
}

/**
 * setTimeout keeps its delay in a signed 32-bit integer, and a longer delay would fire almost at
 * once. This is about 24.8 days, so a poll that ends in 30 days needs two timers in a row.
 */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export function PollBubble({ message, poll, votes }: PollBubbleProps) {
  const t = useT();
  const userId = useAuthStore(({ user }) => user?.id ?? '');
  const isDemo = useAuthStore((state) => state.isDemo);
  const [areVotersShown, setVotersShown] = useState(false);
  const { isBusy, runAlone } = useAction();
  const hasEnded = useHasEnded(poll);
  const tally = tallyPoll(poll, votes);
  const chosen = votes[userId]?.opts ?? [];
  // An option that nobody chose may have no entry in the map. The empty list then gives a count of
  // 0.
  const votersOf = (id: string) => tally.voters.get(id) ?? [];

  // Also runs when a poll that is already over is mounted, and again when the message object is
  // replaced. It relies on postPollResultOnce to keep these repeated calls from posting more than
  // one result.
  useEffect(() => {
    if (hasEnded) void postPollResultOnce(message);
  }, [hasEnded, message]);

  // Sends all chosen ids, not just the tapped one. With 'a' chosen, a tap on 'b' sends ['b'], or
  // ['a', 'b'] if the poll allows several. A tap on 'a' sends an empty list.
  function press(id: string) {
    if (isDemo || isUnsent(message)) return;
    void runAlone('attach.voteFailed', () =>
      attachmentService.vote(message, choiceAfterPress(poll, chosen, id)),
    );
  }

  // Without an end, the second entry is falsy and is filtered out below, so no separator is left
  // over.
  const howTo = [
    t(poll.multi ? 'attach.selectMany' : 'attach.selectOne'),
    poll.ends && t('attach.pollEndsAt', { time: dayjs(poll.ends).format('D MMM, HH:mm') }),
  ];
  return (
    <Card>
      <CardHead icon="poll" label={t('attach.poll')} />
      <View>
        <CardText kind="name">{poll.q}</CardText>
        <CardText kind="caption" ink="muted">
          {hasEnded ? t('attach.pollEnded') : howTo.filter(Boolean).join(' · ')}
        </CardText>
      </View>
      {hasEnded && (
        <CardText kind="label" ink="accent">
          {pollOutcome(t, poll, tally)}
        </CardText>
      )}
      <View role={poll.multi ? 'group' : 'radiogroup'} aria-busy={isBusy} aria-label={poll.q}>
        {poll.opts.map(({ id, text }) => (
          <PollOption
            key={id}
            text={text}
            count={votersOf(id).length}
            total={tally.totalVoters}
            isOneOfMany={poll.multi}
            isChosen={chosen.includes(id)}
            disabled={hasEnded}
            onPress={() => press(id)}
          />
        ))}
      </View>
      <CardLinks>
        <CardLink
          label={t('attach.viewVotes', { count: tally.totalVoters })}
          onPress={() => setVotersShown(true)}
        />
      </CardLinks>
      {areVotersShown && (
        <PeopleSheet
          conversationId={message.conversationId}
          title={poll.q}
          sections={poll.opts.map(({ id, text }) => ({
            id,
            heading: `${text} · ${t('attach.votes', { count: votersOf(id).length })}`,
            userIds: votersOf(id),
          }))}
          onClose={() => setVotersShown(false)}
        />
      )}
    </Card>
  );
}

/** Uses the server's clock, which also decides whether a vote counts. */
function useHasEnded(poll: PollCard): boolean {
  // Changes only when the timer below fires, so the card doesn't render again each second.
  const [now, setNow] = useState(serverNow);
  const waitMs = toMillis(poll.ends) - now;
  useEffect(() => {
    // Written this way round because NaN also has to stop here: waitMs <= 0 would be false for it
    // and let a timer start.
    if (!(waitMs > 0)) return;
    // The extra 500 ms puts the new time past the end, not right on it. If the wait was capped,
    // the poll is still open; the new time changes waitMs, and the effect sets the next timer.
    const timer = setTimeout(() => setNow(serverNow()), Math.min(waitMs + 500, LONGEST_TIMER_MS));
    return () => clearTimeout(timer);
  }, [waitMs]);
  return pollEnded(poll, now);
}

interface PollOptionProps {
  text: string;
  count: number;
  total: number;
  isOneOfMany: boolean;
  isChosen: boolean;
  disabled: boolean;
  onPress: () => void;
}

/**
 * What is left in press, now disabled and onPress, goes straight to CardPressable.
 */
function PollOption({ text, count, total, isOneOfMany, isChosen, ...press }: PollOptionProps) {
  const t = useT();
  const { c } = useTheme();
  const ink = useInk();
  // The total counts voters, so with several choices the bars may add up to more than 100%: 3 and
  // 2 of 4 people give 75% and 50%. Without voters, 0 / 0 would be NaN.
  const percent = total ? Math.round((count / total) * 100) : 0;
  return (
    <CardPressable
      role={isOneOfMany ? 'checkbox' : 'radio'}
      aria-checked={isChosen}
      aria-label={`${text}, ${t('attach.votes', { count })}`}
      style={styles.option}
      {...press}
    >
      <CardRow>
        <View
          style={[
            styles.mark,
            { borderRadius: isOneOfMany ? 6 : 10, borderColor: ink.muted },
            isChosen && { borderColor: c.accent, backgroundColor: c.accent },
          ]}
        >
          {isChosen && <Icon name="check" size={13} color={c.onAccent} strokeWidth={2.75} />}
        </View>
        <CardText style={styles.optionText}>{text}</CardText>
        <CardText kind="label" ink="muted">
          {count}
        </CardText>
      </CardRow>
      <View style={[styles.track, { backgroundColor: ink.chip }]}>
        <View style={[styles.bar, { width: `${percent}%`, backgroundColor: c.accent }]} />
      </View>
    </CardPressable>
  );
}

/**
 * The mark's size belongs with the radius set in PollOption: 10 is half of 20 and makes a circle.
 */
const styles = StyleSheet.create({
  option: { gap: 5, paddingVertical: 6, borderRadius: 8 },
  mark: { width: 20, height: 20, alignItems: 'center', justifyContent: 'center', borderWidth: 1.5 },
  optionText: { flex: 1 },
  track: { height: 5, marginLeft: 28, borderRadius: 3 },
  bar: { height: 5, borderRadius: 3 },
});
