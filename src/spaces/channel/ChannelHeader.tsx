/*
 * Draws the bar above a channel: an optional back button, the icon and name of the channel, its
 * topic, a search field on wide layouts, and whatever buttons the caller passes in `right`. The
 * space and a thread's parent are looked up in the store, while the channel itself comes from the
 * caller. In a side panel, `compact` drops the topic, the lock, the search field and the padding
 * for the status bar, and turns the back arrow into a cross.
 */
import { router } from 'expo-router';
import { type ReactNode, use } from 'react';
import { Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { useLayout } from '@/ui/useLayout';
import { ChannelIcon } from '../kit/ChannelIcon';
import { Hoverable } from '../kit/Hoverable';
import { Ico } from '../kit/Ico';
import { IconBtn } from '../kit/IconBtn';
import { spacesStyles, useS } from '../kit/tokens';
import { isThread, type SpaceChannel } from '../model/channel';
import { useChannel, useSpace } from '../state/selectors';

/**
 * `right` is drawn at the very end of the row, after the search field. Without `onBack` there is
 * no button on the left, and the row keeps its wider padding there.
 */
interface ChannelHeaderProps {
  spaceId: string;
  channel: SpaceChannel;
  onBack?: () => void;
  right?: ReactNode;
  /** The header is in a side panel, which leaves space for the status bar itself. */
  compact?: boolean;
}

export function ChannelHeader({ spaceId, channel, onBack, right, compact }: ChannelHeaderProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { isWide } = useLayout();
  // The context is null outside a provider, and then there is nothing to keep clear of.
  const insetAbove = use(SafeAreaInsetsContext)?.top ?? 0;
  const isPrivate = useSpace(spaceId)?.mode === 'private';
  // Hooks can't be called conditionally, so other channels ask for null. Their parent isn't shown,
  // even if they have one.
  const parent = useChannel(spaceId, isThread(channel.type) ? channel.parentId : null);
  const topic = compact ? null : channel.topic;

  return (
    <View style={[styles.header, !compact && { paddingTop: insetAbove }]}>
      <View style={[styles.row, onBack && styles.withBack]}>
        {onBack && (
          <IconBtn
            name={compact ? 'close' : 'arrow-back'}
            color={S.text}
            label={t('common.back')}
            onPress={onBack}
          />
        )}
        <ChannelIcon type={channel.type} size={20} />
        {parent && (
          <Text numberOfLines={1} style={styles.parent}>
            {parent.name} ›
          </Text>
        )}
        <Text role="heading" numberOfLines={1} style={styles.name}>
          {channel.name}
        </Text>
        {isPrivate && !compact && <Ico name="lock-closed" size={12} color={S.success} />}
        <View style={styles.rest}>
          {topic ? (
            <Text numberOfLines={1} style={styles.topic}>
              {topic}
            </Text>
          ) : null}
        </View>
        {isWide && !compact && (
          <Hoverable
            aria-label={t('spaces.header.searchMessages')}
            onPress={() => router.navigate(`/space/${spaceId}/search`)}
            style={styles.search}
          >
            <Text numberOfLines={1} style={styles.prompt}>
              {t('spaces.header.search')}
            </Text>
            <Ico name="search" size={15} color={S.text3} />
          </Hoverable>
        )}
        {right}
      </View>
    </View>
  );
}

/**
 * `rest` is rendered even without a topic, because it takes up the free width and so pushes the
 * buttons to the right edge. An example for the growth: with 120 left over, the search field would
 * get 100/101 of it, about 119 on top of its basis of 72. Its maximum of 160 stops it after 88,
 * and the other 32 go to `rest`.
 */
const useStyles = spacesStyles((S) => ({
  header: { zIndex: 2, borderBottomWidth: 1, borderColor: S.bg0, backgroundColor: S.header },
  row: {
    height: 48,
    paddingLeft: 16,
    paddingRight: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  withBack: { paddingLeft: 8 },
  parent: { flexShrink: 0, maxWidth: '25%', color: S.text3, fontSize: 14 },
  // When space is short, the topic shrinks first, then the search field, and the name last.
  name: { flexShrink: 1, maxWidth: 260, color: S.text, fontSize: 16, fontWeight: '700' },
  rest: { flex: 1, overflow: 'hidden' },
  topic: {
    marginLeft: 6,
    paddingLeft: 12,
    borderLeftWidth: 1,
    borderColor: S.borderLight,
    color: S.text3,
    fontSize: 13.5,
  },
  search: {
    // The search field grows to its full width before the topic gets any space.
    flexGrow: 100,
    flexBasis: 72,
    maxWidth: 160,
    height: 26,
    marginHorizontal: 4,
    paddingHorizontal: 8,
    borderRadius: 4,
    backgroundColor: S.bg0,
    flexDirection: 'row',
    alignItems: 'center',
  },
  prompt: { flex: 1, color: S.text3, fontSize: 13 },
}));
