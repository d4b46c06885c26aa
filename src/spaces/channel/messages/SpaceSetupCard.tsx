/*
 * Shows a checklist of four setup steps with a progress bar, and opens what each step needs.
 * Whether a step is done is not stored but worked out on each render from the space, its channels
 * and the loaded messages, so a tile is ticked as soon as that data changes. `Tile` draws one
 * step, and its press either sets `sheet`, which opens one of the two sheets, or goes to the
 * space's settings.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '@/i18n/translate';
import { Hoverable } from '../../kit/Hoverable';
import { Ico, type IcoName } from '../../kit/Ico';
import { spacesStyles, useS } from '../../kit/tokens';
import { CreateChannelSheet } from '../../menus/CreateChannelSheet';
import { InviteSheet } from '../../menus/InviteSheet';
import { isThread } from '../../model/channel';
import type { Space } from '../../model/space';
import { useSpaceData } from '../../state/selectors';
import { useSpacesStore } from '../../state/spacesStore';

interface Step {
  /**
   * Also the last part of the translation key of the tile's title, so a new key needs a text under
   * `spaces.setup`.
   */
  key: 'invite' | 'style' | 'channel' | 'say';
  icon: IcoName;
  isDone: boolean;
  /**
   * Left out for a step that has nothing to open, such as writing a message.
   */
  onPress?: () => void;
}

/** The first steps for setting up a new space. */
export function SpaceSetupCard({ space, channelId }: { space: Space; channelId: string }) {
  const t = useT();
  const styles = useStyles();
  // One value for both sheets, so at most one of them is visible.
  const [sheet, setSheet] = useState<'invite' | 'channel' | null>(null);
  const { channels } = useSpaceData(space.id);
  // Looks just at the messages loaded for this channel. System and join messages are left out
  // because they can carry the person's id without having been written by them. Undefined if the
  // channel has no messages entry, hence the `Boolean` below.
  const hasWritten = useSpacesStore(({ messages, me }) =>
    messages[channelId]?.items.some(
      ({ authorId, kind }) => authorId === me?.id && kind !== 'system' && kind !== 'join',
    ),
  );

  // Categories and threads don't count. With four other channels the step is still open, and the
  // fifth completes it.
  const channelCount = channels.filter(({ type }) => type !== 'category' && !isThread(type)).length;
  const steps: Step[] = [
    {
      key: 'invite',
      icon: 'person-add',
      isDone: space.memberCount > 1,
      onPress: () => setSheet('invite'),
    },
    {
      key: 'style',
      icon: 'create-outline',
      isDone: Boolean(space.description || space.iconUrl),
      onPress: () => router.navigate(`/space/${space.id}/settings`),
    },
    { key: 'channel', icon: 'add', isDone: channelCount > 4, onPress: () => setSheet('channel') },
    { key: 'say', icon: 'send', isDone: Boolean(hasWritten) },
  ];
  // Drives both the count and the bar: 1 of 4 steps gives "1/4" and a width of 25%.
  const done = steps.filter(({ isDone }) => isDone).length;

  return (
    <View style={styles.card}>
      <View style={styles.head}>
        <Text style={styles.title}>{t('spaces.setup.title')}</Text>
        <Text style={styles.count}>
          {done}/{steps.length}
        </Text>
      </View>
      <View style={styles.track}>
        <View style={[styles.bar, { width: `${(100 * done) / steps.length}%` }]} />
      </View>
      <View style={styles.tiles}>
        {steps.map((step) => (
          <Tile key={step.key} step={step} />
        ))}
      </View>
      <InviteSheet
        visible={sheet === 'invite'}
        onClose={() => setSheet(null)}
        spaceId={space.id}
        channelId={channelId}
      />
      <CreateChannelSheet
        visible={sheet === 'channel'}
        onClose={() => setSheet(null)}
        spaceId={space.id}
      />
    </View>
  );
}

/**
 * A step that is neither done nor pressable is disabled. A done step keeps its `onPress`, so
 * further people can be invited after the tick, but it loses the arrow.
 */
function Tile({ step: { key, icon, isDone, onPress } }: { step: Step }) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const title = t(`spaces.setup.${key}`);

  return (
    <Hoverable
      aria-label={title}
      disabled={!onPress && !isDone}
      onPress={onPress}
      hoverStyle={styles.hovered}
      style={styles.tile}
    >
      <View style={[styles.circle, isDone && styles.doneCircle]}>
        <Ico name={isDone ? 'checkmark' : icon} size={17} color={isDone ? S.success : S.onAccent} />
      </View>
      <Text numberOfLines={2} style={[styles.step, isDone && styles.struck]}>
        {title}
      </Text>
      {!isDone && onPress && <Ico name="chevron-forward" size={16} color={S.text3} />}
    </Hoverable>
  );
}

/**
 * Tiles grow from a basis of 45%, so two share a row. Their minimum width of 200 puts them below
 * each other once the card has less than 408 (2 * 200 + 8) inside.
 */
const useStyles = spacesStyles((S) => ({
  card: {
    maxWidth: 680,
    marginTop: 12,
    padding: 14,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: S.border,
    backgroundColor: S.bg1,
    gap: 10,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  title: { flex: 1, color: S.text, fontSize: 15, fontWeight: '700' },
  count: { color: S.text2, fontSize: 13, fontWeight: '600' },
  track: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: S.borderLight },
  bar: { height: 4, backgroundColor: S.accent },
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  tile: {
    flexGrow: 1,
    flexBasis: '45%',
    minWidth: 200,
    padding: 10,
    borderRadius: 8,
    backgroundColor: S.bg2,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  hovered: { backgroundColor: S.card },
  circle: {
    width: 32,
    height: 32,
    borderRadius: 16,
    backgroundColor: S.accent,
    alignItems: 'center',
    justifyContent: 'center',
  },
  doneCircle: { backgroundColor: S.successTint },
  step: { flex: 1, color: S.text, fontSize: 14, fontWeight: '600' },
  struck: { color: S.text3, textDecorationLine: 'line-through' },
}));
