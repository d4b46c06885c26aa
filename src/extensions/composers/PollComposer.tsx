/*
 * Form for creating a poll with a question, options, single or multiple choice, and a duration.
 * The raw option fields and the chosen duration are kept as state, while the usable options and
 * the duration that really applies are worked out on each render. The chat's timer for
 * disappearing messages limits the durations on offer. The end time and option ids are made only
 * when the poll is sent.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { serverNow } from '@/core/serverClock';
import { type Translate, useT } from '@/i18n/translate';
import {
  MAX_POLL_OPTION,
  MAX_POLL_QUESTION,
  MIN_POLL_OPTIONS,
  newOptionId,
} from '@/messages/cards/poll';
import { useMessagesStore } from '@/messages/openChat/openChatStore';
import { makeStyles } from '@/theme/ThemeProvider';
import { FormToggle } from '@/ui/FormToggle';
import { IconButton } from '@/ui/IconButton';
import { TextField } from '@/ui/TextField';
import { attachmentService } from '../cards/attachmentService';
import { areDistinct, usedOptions, withTypedOption } from '../cards/pollChoices';
import { ErrorLine } from '../forms/ErrorLine';
import { ChipChoice } from './ChipChoice';
import { type CardComposerProps, ComposerSheet } from './ComposerSheet';

/** How long a poll can run. 0 means that it has no end. */
const HOURS = [1, 24, 72, 168, 0];

export function PollComposer({ conversationId, replyTo, ...sheet }: CardComposerProps) {
  const t = useT();
  const styles = useStyles();
  const [question, setQuestion] = useState('');
  const [fields, setFields] = useState(['', '']);
  const [multi, setMulti] = useState(false);
  // A chat that isn't in the store counts as one without a timer.
  const timerSeconds = useMessagesStore(({ chats }) => chats[conversationId]?.timerSeconds ?? 0);
  // Kept even while it isn't offered, so it applies again if the timer is turned off. With a timer
  // of 86400 seconds, 24 hours is not below the limit, so `offered` is [1, 0] and `hours` becomes
  // 1. With 3600 seconds or less only 0 is left, `at(-2)` is undefined and the poll has no end.
  const [chosenHours, setChosenHours] = useState(24);
  // With disappearing messages, a poll must end before it disappears, or it would have no result.
  const offered = HOURS.filter((choice) => !timerSeconds || choice * 3600 < timerSeconds);
  // If the chosen duration is not offered, use the longest one that is, or no limit.
  const hours = offered.includes(chosenHours) ? chosenHours : (offered.at(-2) ?? 0);
  const options = usedOptions(fields);
  // Works on `options`, not `fields`, so the minimum applies to what would really be sent.
  const isComplete = question.trim() && options.length >= MIN_POLL_OPTIONS && areDistinct(options);

  function send() {
    const opts = options.map((text, index) => ({ id: newOptionId(index), text }));
    // Counts from the server's time at the moment of sending, so neither a wrong device clock nor
    // time spent in the form shifts the end. 24 hours adds 86,400,000 ms, and 0 leaves `ends`
    // undefined.
    const ends = hours ? new Date(serverNow() + hours * 3_600_000).toISOString() : undefined;
    return attachmentService.sendPoll(conversationId, { q: question, opts, multi, ends }, replyTo);
  }

  // A field can be deleted only while there are more than the minimum. The later texts then move
  // up one place.
  return (
    <ComposerSheet
      {...sheet}
      title={t('attach.createPoll')}
      send={isComplete ? send : null}
      isBegun={[question, ...options].join('') !== ''}
    >
      <TextField
        label={t('attach.question')}
        placeholder={t('attach.questionPlaceholder')}
        maxLength={MAX_POLL_QUESTION}
        autoFocus
        value={question}
        onChangeText={setQuestion}
      />
      <View style={styles.options}>
        <Text style={styles.label}>{t('attach.options')}</Text>
        {fields.map((text, index) => (
          <TextField
            // biome-ignore lint/suspicious/noArrayIndexKey: a field is nothing but its place
            key={index}
            placeholder={t('attach.optionN', { n: index + 1 })}
            maxLength={MAX_POLL_OPTION}
            value={text}
            onChangeText={(typed) => setFields(withTypedOption(fields, index, typed))}
            right={
              fields.length > MIN_POLL_OPTIONS && (
                <IconButton
                  icon="close"
                  label={t('common.delete')}
                  size={32}
                  onPress={() => setFields(fields.filter((_, at) => at !== index))}
                />
              )
            }
          />
        ))}
        <ErrorLine text={!areDistinct(options) && t('attach.optionsUnique')} />
      </View>
      <FormToggle label={t('attach.allowMultiple')} value={multi} onChange={setMulti} />
      <ChipChoice
        label={t('attach.pollDuration')}
        choices={offered}
        nameOf={(choice) => durationName(t, choice)}
        value={hours}
        onChange={setChosenHours}
      />
    </ComposerSheet>
  );
}

/**
 * 72 and 168 become 3 and 7 days. The last line knows only 1 and 24, so another value below 24 in
 * `HOURS` would need its own case here.
 */
function durationName(t: Translate, hours: number): string {
  if (hours === 0) return t('attach.pollNoLimit');
  if (hours > 24) return t('attach.pollDays', { count: hours / 24 });
  return t(hours === 1 ? 'timer.1h' : 'timer.24h');
}

const useStyles = makeStyles((_c, type) => ({ options: { gap: 8 }, label: type.label }));
