/*
 * Turns story data into short translated lines for display. The caller passes in the translate
 * function and the current time, so nothing here reads the clock.
 */
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { resolveAudience, type StoryPrivacy } from './audience/audienceRules';
import { remainingMs } from './storyLifetime';
import { type StoryPayload, storyWords } from './storyPayload';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
const QUESTIONS = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12] as const;

export function storyAge(t: Translate, createdAt: string, now: number): string {
  // A creation time slightly ahead of `now` gives a negative number, which reads as "just now".
  const minutes = Math.floor((now - toMillis(createdAt)) / MINUTE_MS);
  if (minutes < 1) return t('stories.justNow');
  if (minutes < 60) return t('stories.minutesAgo', { count: minutes });
  return t('stories.hoursAgo', { count: Math.min(23, Math.floor(minutes / 60)) });
}

export function storyTimeLeft(t: Translate, expiresAt: string, now: number): string {
  // Rounds up, so that one remaining millisecond still shows as a minute and 0 means expired.
  const minutes = Math.ceil(remainingMs(expiresAt, now) / MINUTE_MS);
  if (minutes === 0) return t('stories.expired');
  if (minutes < 60) return t('stories.minutesLeft', { count: minutes });
  return t('stories.hoursLeft', { count: Math.min(23, Math.floor(minutes / 60)) });
}

export function storyPreviewText(
  t: Translate,
  payload: StoryPayload | null,
  maxLength = 60,
): string {
  if (!payload) return t('stories.encrypted');
  const kind = payload.kind === 'video' ? 'preview.video' : 'preview.photo';
  // A photo or video without a caption has no words, so its kind is named instead.
  return storyWords(payload, maxLength) || t(kind);
}

export function audienceText(
  t: Translate,
  contactIds: string[],
  privacy: StoryPrivacy,
  ownUserId: string,
): string {
  const count = resolveAudience(contactIds, privacy, ownUserId).length;
  const people = t('groups.people', { count });
  // The count is the length of the exception list, including people who are no longer contacts.
  if (privacy.audience === 'contacts_except')
    return t('stories.audienceExcept', { count: privacy.exceptUserIds.length, people });
  return t(privacy.audience === 'only' ? 'stories.audienceOnly' : 'stories.audienceContacts', {
    people,
  });
}

/**
 * Returns the question of the day. On the same date, everybody gets the same one in their own
 * language.
 */
export function todaysPrompt(t: Translate, now: number): string {
  // The offset is negative east of UTC: at UTC+2 it is -120, which adds two hours, so the day
  // number changes at local midnight.
  const day = Math.floor((now - new Date(now).getTimezoneOffset() * MINUTE_MS) / DAY_MS);
  // Day 12 starts again at question 1. Days before 1970 can give a negative index, which falls
  // back to 1.
  return t(`stories.question${QUESTIONS[day % QUESTIONS.length] ?? 1}`);
}
