/*
 * Draws an event as a card on which people answer, see the guests and copy the event to a
 * calendar. The answers arrive as a prop and have no copy in state: a press sends a control
 * message through attachmentService, and the buttons change once new answers are passed in. The
 * clock decides whether the event is past, which disables the answer buttons but leaves the links
 * working.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useAuthStore } from '@/core/auth/authStore';
import type { EventCard, EventRsvps } from '@/core/storage/messageExt';
import type { MessageRecord } from '@/core/storage/messageRecord';
import { type TextKey, useT } from '@/i18n/translate';
import { googleCalendarUrl } from '@/messages/cards/calendar';
import { countRsvps, EVENT_ANSWERS, type EventAnswer, eventStart } from '@/messages/cards/event';
import { placeUrl } from '@/messages/cards/location';
import { isUnsent } from '@/messages/format/messageFlags';
import { openLink } from '@/platform/system/otherApps';
import { Icon } from '@/ui/icons/Icon';
import { useAction } from '@/ui/useAction';
import { useNow } from '@/ui/useNow';
import { attachmentService } from './attachmentService';
import { CardButton } from './CardButton';
import { Card, CardHead, CardLink, CardLinks, CardPressable, CardRow, CardText } from './CardParts';
import { useInk } from './cardContext';
import { eventTimeText, isEventPast } from './eventTimes';
import { PeopleSheet } from './PeopleSheet';

interface EventBubbleProps {
  message: MessageRecord;
  event: EventCard;
  /**
   * Keyed by user id. The card never changes it, so the parent must pass a new value when an
   * answer arrives.
   */
  rsvps: EventRsvps;
}

/**
 * The Record type makes the compiler ask for a text for each possible answer. The buttons and the
 * headings of the guest list both read it.
 */
const LABELS: Record<EventAnswer, TextKey> = {
  going: 'attach.going',
  maybe: 'attach.maybe',
  no: 'attach.notGoing',
};

export function EventBubble({ message, event, rsvps }: EventBubbleProps) {
  const t = useT();
  const ink = useInk();
  const userId = useAuthStore(({ user }) => user?.id ?? '');
  const isDemo = useAuthStore((state) => state.isDemo);
  const [areGuestsShown, setGuestsShown] = useState(false);
  const { isBusy, runAlone } = useAction();
  // An event from 18:00 to 19:00 still takes answers at 18:30. One without an end closes after its
  // start, and an all-day event only after its day.
  const isPast = isEventPast(event, useNow());
  // Holds lists of user ids, not numbers. The counts on the buttons and the names in the guest
  // list come from the same lists, so they agree.
  const guests = countRsvps(rsvps);
  // Undefined if this user has no entry. No answer equals that, so no button is filled.
  const own = rsvps[userId]?.r;
  const { title, place, desc } = event;
  const start = eventStart(event);

  // A tap on the answer already given withdraws it: with own as 'going', 'maybe' sends 'maybe',
  // but 'going' sends null.
  function press(answer: EventAnswer) {
    if (isDemo || isUnsent(message)) return;
    void runAlone('attach.rsvpFailed', () =>
      attachmentService.rsvp(message, answer === own ? null : answer),
    );
  }

  return (
    <Card>
      <CardRow style={styles.top}>
        <View style={[styles.date, { backgroundColor: ink.chip }]}>
          <CardText kind="small" ink="accent">
            {start.format('MMM').toUpperCase()}
          </CardText>
          <CardText kind="h3">{start.format('D')}</CardText>
        </View>
        <View style={styles.wide}>
          <CardHead icon="calendar" label={t(isPast ? 'attach.eventPast' : 'attach.event')} />
          <CardText kind="name" numberOfLines={2}>
            {title}
          </CardText>
        </View>
      </CardRow>
      <CardRow>
        <Icon name="clock" size={15} color={ink.muted} />
        <CardText kind="label">{eventTimeText(event)}</CardText>
      </CardRow>
      {place && (
        <CardPressable role="link" hitSlop={6} onPress={() => openLink(placeUrl(place))}>
          <CardRow>
            <Icon name="mapPin" size={15} color={ink.muted} />
            <CardText kind="label" style={styles.place}>
              {place}
            </CardText>
          </CardRow>
        </CardPressable>
      )}
      {desc && <CardText kind="bodyMuted">{desc}</CardText>}
      <View role="radiogroup" aria-busy={isBusy} aria-label={title} style={styles.answers}>
        {EVENT_ANSWERS.map((answer) => (
          <CardButton
            key={answer}
            role="radio"
            aria-checked={answer === own}
            aria-label={`${t(LABELS[answer])}, ${guests[answer].length}`}
            label={t(LABELS[answer])}
            count={guests[answer].length}
            isFilled={answer === own}
            disabled={isPast}
            onPress={() => press(answer)}
            style={styles.answer}
          />
        ))}
      </View>
      <CardLinks>
        <CardLink icon="users" label={t('attach.guests')} onPress={() => setGuestsShown(true)} />
        <CardLink
          icon="calendar"
          label={t('attach.addCalendar')}
          onPress={() => openLink(googleCalendarUrl(event))}
        />
      </CardLinks>
      {areGuestsShown && (
        <PeopleSheet
          conversationId={message.conversationId}
          title={title}
          sections={EVENT_ANSWERS.map((id) => ({
            id,
            heading: `${t(LABELS[id])} · ${guests[id].length}`,
            userIds: guests[id],
          }))}
          onClose={() => setGuestsShown(false)}
        />
      )}
    </Card>
  );
}

/**
 * Three answers at 31% take 93% of the row and leave 7% for two gaps of 6. On a row 280 wide, that
 * is 19.6 for the 12 needed. At 33% only 2.8 would be left, and the third button would wrap.
 */
const styles = StyleSheet.create({
  top: { gap: 12 },
  date: { minWidth: 52, alignItems: 'center', padding: 6, borderRadius: 12 },
  wide: { flex: 1, gap: 2 },
  place: { textDecorationLine: 'underline' },
  answers: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  // Buttons with short labels are equally wide. A button with a long label gets its own line, so
  // that the label isn't broken.
  answer: { minWidth: '31%' },
});
