/*
 * Shows one forum post as a pressable card with its tags, title, a preview of up to two lines and
 * a footer of author, last activity and reply count. The preview passes through two hooks:
 * `useOpeningText` supplies the raw text, and `usePreview` turns that into what is shown. An empty
 * result leaves the preview out, so the card is complete before any text has arrived.
 */
import dayjs from 'dayjs';
import relativeTime from 'dayjs/plugin/relativeTime';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { usePreview } from '../channel/content/usePreview';
import { Badge } from '../kit/Badge';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { Pill } from '../kit/Pill';
import { spacesStyles, useS } from '../kit/tokens';
import { useMemberDisplay } from '../kit/useMemberDisplay';
import { MemberAvatar } from '../members/MemberAvatar';
import type { ForumTag, SpaceChannel } from '../model/channel';
import { useMentionCount } from '../state/selectors';
import { tagTitle } from './postRules';
import { useOpeningText } from './useOpeningText';

// Adds the `from` method that the footer calls. It has to run before the first card is rendered.
dayjs.extend(relativeTime);

interface PostCardProps {
  post: SpaceChannel;
  /** All tags of the forum. */
  tags: ForumTag[];
  /**
   * Milliseconds, like the result of `Date.parse`, with which it is compared.
   */
  now: number;
  /**
   * If false, a preview appears only when the store already holds the thread's messages.
   */
  fetchesPreview: boolean;
  onOpen: (threadId: string) => void;
}

export function PostCard({ post, tags, now, fetchesPreview, onOpen }: PostCardProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // `messageCount` includes the opening message, so the footer subtracts one: 5 messages show as 4
  // replies. The default of 1 gives 0, and the lower bound there keeps a count of 0 from showing
  // as -1.
  const { id, spaceId, name, ownerId, appliedTags = [], messageCount = 1 } = post;
  // Called even without an owner, because hooks can't be conditional. The footer leaves the author
  // out in that case.
  const owner = useMemberDisplay(spaceId, ownerId);
  const preview = usePreview(spaceId, useOpeningText(post, fetchesPreview));
  const mentions = useMentionCount(id);
  const label = t('spaces.forum.open', { name });
  // Keeps the order in which the tags were applied. An id that the forum no longer has yields an
  // empty array, which `flatMap` drops, so `[a, x]` with an unknown `x` shows only `a`.
  const applied = appliedTags.flatMap((tagId) => tags.find((tag) => tag.id === tagId) ?? []);
  // `now` is up to a minute old, so limit the time to it. Otherwise a new post would be in the
  // future.
  const activeAt = Math.min(Date.parse(post.lastActivityAt), now);

  return (
    <Hoverable
      aria-label={mentions ? t('spaces.side.mentions', { name: label, count: mentions }) : label}
      onPress={() => onOpen(id)}
      hoverStyle={styles.hovered}
      style={styles.card}
    >
      {applied.length > 0 && (
        <View style={styles.tags}>
          {applied.map((tag) => (
            <Pill key={tag.id} text={tagTitle(tag)} color={S.text2} />
          ))}
        </View>
      )}
      <Text style={styles.title}>{name}</Text>
      {preview ? (
        <Text numberOfLines={2} style={styles.preview}>
          {preview}
        </Text>
      ) : null}
      <View style={styles.footer}>
        {ownerId && (
          <>
            <MemberAvatar spaceId={spaceId} userId={ownerId} size={20} />
            <Text numberOfLines={1} style={[styles.owner, { color: owner.color ?? S.text2 }]}>
              {owner.name}
            </Text>
          </>
        )}
        <Text numberOfLines={1} style={[styles.fact, styles.time]}>
          · {dayjs(activeAt).from(now)}
        </Text>
        <Ico name="chatbubble-outline" size={14} color={S.text3} />
        <Text style={styles.fact}>{Math.max(messageCount - 1, 0)}</Text>
        <Badge count={mentions} />
      </View>
    </Hoverable>
  );
}

/**
 * In the footer, `time` takes the spare width and so pushes the reply count and badge to the right
 * edge.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    padding: 14,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 6,
  },
  hovered: { borderColor: S.borderLight, backgroundColor: S.card },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  title: { color: S.text, fontSize: 16, fontWeight: '600' },
  preview: { color: S.text2, fontSize: 14, lineHeight: 20 },
  footer: { marginTop: 2, flexDirection: 'row', alignItems: 'center', gap: 6 },
  owner: { maxWidth: '40%', fontSize: 13, fontWeight: '500' },
  fact: { color: S.text3, fontSize: 12.5 },
  time: { flex: 1 },
}));
