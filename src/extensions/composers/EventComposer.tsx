/*
 * Form for sending an event card. The date, time and duration live together in `plan`, and
 * `timesOfPlan` turns them into the start and end that are shown, checked and sent. The sheet can
 * send once there is a title and the start is not in the past.
 */
import dayjs from 'dayjs';
import { useState } from 'react';
import { Text } from 'react-native';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useTheme } from '@/theme/ThemeProvider';
import { FormToggle } from '@/ui/FormToggle';
import { TextField } from '@/ui/TextField';
import { useNow } from '@/ui/useNow';
import { attachmentService } from '../cards/attachmentService';
import {
  atMinute,
  EVENT_DAYS,
  EVENT_HOURS,
  EVENT_MINUTES,
  type EventPlan,
  proposePlan,
  timesOfPlan,
} from '../cards/eventTimes';
import { ErrorLine } from '../forms/ErrorLine';
import { ChipChoice } from './ChipChoice';
import { type CardComposerProps, ComposerSheet } from './ComposerSheet';

export function EventComposer({ conversationId, replyTo, ...sheet }: CardComposerProps) {
  const t = useT();
  const tx = useTx();
  const { type } = useTheme();
  const now = useNow();
  // `plan.day` counts from this time, so that the chosen date doesn't change at midnight.
  const [openedAt] = useState(now);
  // The three texts are passed on as typed. Only the check for a missing title trims.
  const [title, setTitle] = useState('');
  const [place, setPlace] = useState('');
  const [desc, setDesc] = useState('');
  // The function form makes the proposal once. Later renders keep what the person chose.
  const [plan, setPlan] = useState(() => proposePlan(openedAt));
  // Merges into the plan of the current render, so changes that belong together must go into one
  // call. Two calls in a row would lose the first.
  const change = (changes: Partial<EventPlan>) => setPlan({ ...plan, ...changes });

  // Needs the same base time as `dayName`. Otherwise the chosen chip could name another date than
  // the one that is sent.
  const times = timesOfPlan(plan, openedAt);
  const start = dayjs(times.start);
  // Compared with `now` and not with `openedAt`, so that a start that passes while the form is
  // open is noticed. An all-day event is never treated as past.
  const isPast = !plan.isAllDay && start.isBefore(now);
  const send = () =>
    attachmentService.sendEvent(conversationId, { title, place, desc, ...times }, replyTo);

  // Days 0 and 1 are named by words, later ones by date: in a form opened on Mon 3 Jun, day 2 is
  // "Wed 5 Jun".
  function dayName(day: number) {
    if (day > 1) return dayjs(openedAt).add(day, 'day').format('ddd D MMM');
    return t(day === 0 ? 'attach.today' : 'attach.tomorrow');
  }

  // For an all-day event the time and duration chips are hidden, but their values stay in `plan`
  // and are back when the toggle is switched off. `isBegun` looks at the texts only, so a changed
  // date alone doesn't make closing ask for confirmation.
  return (
    <ComposerSheet
      {...sheet}
      title={t('attach.createEvent')}
      send={title.trim() && !isPast ? send : null}
      isBegun={title + place + desc !== ''}
    >
      <TextField
        label={t('attach.eventName')}
        placeholder={t('attach.eventNamePlaceholder')}
        maxLength={128}
        autoFocus
        value={title}
        onChangeText={setTitle}
      />
      <ChipChoice
        label={t('attach.date')}
        choices={EVENT_DAYS}
        nameOf={dayName}
        value={plan.day}
        onChange={(day) => change({ day })}
        isLong
      />
      <FormToggle
        label={t('attach.allDay')}
        value={plan.isAllDay}
        onChange={(isAllDay) => change({ isAllDay })}
      />
      {!plan.isAllDay && (
        <>
          <ChipChoice
            label={t('attach.time')}
            choices={EVENT_MINUTES}
            nameOf={(minute) => atMinute(start, minute).format('h:mm A')}
            value={plan.minute}
            onChange={(minute) => change({ minute })}
            isLong
          />
          <ChipChoice
            label={t('attach.duration')}
            choices={EVENT_HOURS}
            nameOf={(hours) => (hours < 1 ? tx('30 min') : tx('{{hours}} h', { hours }))}
            value={plan.hours}
            onChange={(hours) => change({ hours })}
          />
        </>
      )}
      <Text style={type.body}>
        {plan.isAllDay
          ? start.format('dddd, D MMMM YYYY')
          : `${start.format('dddd, D MMMM · h:mm A')} – ${dayjs(times.end).format('h:mm A')}`}
      </Text>
      <ErrorLine text={isPast && t('attach.eventInPast')} />
      <TextField
        label={t('attach.place')}
        placeholder={t('attach.placePlaceholder')}
        maxLength={200}
        value={place}
        onChangeText={setPlace}
      />
      <TextField
        label={t('attach.description')}
        placeholder={t('attach.descriptionPlaceholder')}
        maxLength={1000}
        multiline
        value={desc}
        onChangeText={setDesc}
      />
    </ComposerSheet>
  );
}
