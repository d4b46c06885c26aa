/*
 * Formats a channel's follower count and a post's time for display.
 */
import dayjs from 'dayjs';
import type { Translate } from '@/i18n/translate';
import { toMillis } from '@/messages/format/times';
import { facts } from '../facts';
import { type ChannelPost, formatCount } from './channelModel';

/**
 * The translation gets both forms: 1100 arrives as `count` 1100 and `n` "1.1K".
 */
export const followersText = (t: Translate, count: number): string =>
  t('channels.followers', { count, n: formatCount(count) });

export const postCaption = (t: Translate, { createdAt, editedAt }: ChannelPost): string =>
  facts(dayjs(toMillis(createdAt)).format('D MMM, HH:mm'), editedAt && t('thread.edited'));
