/*
 * Puts together a space's column: the header with the space's name, quick rows, a live stage
 * banner and one ChannelSection per part of the tree, then the voice bar and user panel below the
 * scrolling part. Data is read by spaceId through selector hooks, and a chosen channel goes to the
 * parent through onSelectChannel. The sheets opened here hang on one sheet state: rows and
 * sections set it, and the sheets' onClose sets it back to null.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '@/i18n/translate';
import { ScrollArea } from '@/ui/ScrollArea';
import { Hoverable } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { StatusPill } from '../kit/StatusPill';
import { spacesStyles, useS } from '../kit/tokens';
import { UserPanel } from '../members/UserPanel';
import { ChannelActionsSheet } from '../menus/ChannelActionsSheet';
import { CreateChannelSheet } from '../menus/CreateChannelSheet';
import { InviteSheet } from '../menus/InviteSheet';
import { SpaceMenuSheet } from '../menus/SpaceMenuSheet';
import type { SpaceChannel } from '../model/channel';
import { has, P } from '../model/permissions';
import {
  dataOf,
  useBasePerms,
  useChannel,
  useChannelTree,
  useSpace,
  useUnread,
} from '../state/selectors';
import { useSpacesStore } from '../state/spacesStore';
import { VoiceConnectedBar } from '../voice/VoiceConnectedBar';
import { ChannelSection } from './ChannelSection';

interface ChannelSidebarProps {
  spaceId: string;
  activeChannelId?: string;
  onSelectChannel: (channel: SpaceChannel) => void;
  onPressUser: (userId: string) => void;
  /** Without this callback, the files open as a screen. */
  onOpenFiles?: () => void;
  filesActive?: boolean;
  style?: StyleProp<ViewStyle>;
}

/**
 * One value for whichever sheet is open, so two of them can't be open together. The variants carry
 * what their sheet needs: the pressed id for actions, or the parent category for create, where
 * null stands for no parent.
 */
type OpenSheet =
  | { name: 'menu' | 'invite' }
  | { name: 'actions'; channelId: string }
  | { name: 'create'; parentId: string | null };

/** The sidebar of a space, with its channels, menus and the person's status. */
export function ChannelSidebar(props: ChannelSidebarProps) {
  const { spaceId, activeChannelId, onSelectChannel, onPressUser, filesActive, style } = props;
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const space = useSpace(spaceId);
  const tree = useChannelTree(spaceId);
  const { byChannel } = useUnread(spaceId);
  // Decides whether the buttons to create channels appear, both in the category headers and at the
  // end of the list. The permissions are looked up for the space as a whole, not for a single
  // channel.
  const manages = has(useBasePerms(spaceId), P.MANAGE_CHANNELS);
  // The create sheet is mounted only while it is open, so its own state starts fresh each time.
  // The other three stay mounted and are told through their props whether to show.
  const [sheet, setSheet] = useState<OpenSheet | null>(null);
  // The state keeps only the id, and the pressed channel or category is looked up again on each
  // render, so the actions sheet gets the current record rather than an old copy. Unless that
  // sheet is open, the id is null.
  const pressed = useChannel(spaceId, sheet?.name === 'actions' ? sheet.channelId : null);
  // Has to stay below the hooks, because React needs the same hooks to run in the same order on
  // each render. Without a space, an empty panel with the caller's style keeps the place in the
  // layout.
  if (!space) return <View style={[styles.sidebar, style]} />;

  const isPrivate = space.mode === 'private';
  const close = () => setSheet(null);
  // Passed as onCreateIn, where it gets a category's id, and called with null by the button at the
  // end of the list.
  const create = (parentId: string | null) => setSheet({ name: 'create', parentId });
  // The space id fills the [spaceId] segment of the route. For files, this is used only if the
  // parent gave no onOpenFiles.
  const open = (screen: 'search' | 'files') =>
    router.navigate({ pathname: `/space/[spaceId]/${screen}`, params: { spaceId } });

  return (
    <View style={[styles.sidebar, { paddingTop: top }, style]}>
      <Hoverable
        aria-label={t('spaces.side.menu', { name: space.name })}
        onPress={() => setSheet({ name: 'menu' })}
        style={styles.header}
      >
        <Ico
          name={isPrivate ? 'lock-closed' : 'globe-outline'}
          size={15}
          color={isPrivate ? S.success : S.text2}
        />
        <Text numberOfLines={1} style={styles.name}>
          {space.name}
        </Text>
        <Ico name="chevron-down" size={18} />
      </Hoverable>
      <ScrollArea contentContainerStyle={styles.list}>
        <QuickRow
          icon="person-add-outline"
          label={t('spaces.side.invite')}
          onPress={() => setSheet({ name: 'invite' })}
        />
        <QuickRow icon="search" label={t('spaces.header.search')} onPress={() => open('search')} />
        <QuickRow
          icon="folder-open-outline"
          label={t('spaces.files.title')}
          active={filesActive}
          onPress={props.onOpenFiles ?? (() => open('files'))}
        />
        <LiveStage spaceId={spaceId} onPress={onSelectChannel} />
        {tree.map((section) => (
          <ChannelSection
            key={section.category?.id ?? ''}
            section={section}
            marks={byChannel}
            activeChannelId={activeChannelId}
            onSelect={onSelectChannel}
            onShowActions={(channelId) => setSheet({ name: 'actions', channelId })}
            onCreateIn={manages ? create : undefined}
            onPressUser={onPressUser}
          />
        ))}
        {manages && (
          <View style={styles.apart}>
            <QuickRow
              icon="add-circle-outline"
              label={t('spaces.side.createChannel')}
              onPress={() => create(null)}
            />
          </View>
        )}
      </ScrollArea>
      <VoiceConnectedBar onOpen={onSelectChannel} />
      <UserPanel spaceId={spaceId} />
      <SpaceMenuSheet spaceId={spaceId} visible={sheet?.name === 'menu'} onClose={close} />
      <InviteSheet spaceId={spaceId} visible={sheet?.name === 'invite'} onClose={close} />
      <ChannelActionsSheet channel={pressed ?? null} onClose={close} />
      {sheet?.name === 'create' && (
        <CreateChannelSheet
          visible
          spaceId={spaceId}
          parentId={sheet.parentId}
          onClose={close}
          onCreated={onSelectChannel}
        />
      )}
    </View>
  );
}

interface QuickRowProps {
  icon: IcoName;
  label: string;
  active?: boolean;
  onPress: () => void;
}

/**
 * An active row passes an empty hover style, so hovering adds nothing over its active background.
 * An inactive row passes undefined and leaves the choice to Hoverable.
 */
function QuickRow({ icon, label, active, onPress }: QuickRowProps) {
  const S = useS();
  const styles = useStyles();

  return (
    <Hoverable
      aria-label={label}
      aria-current={active}
      onPress={onPress}
      hoverStyle={active ? {} : undefined}
      style={[styles.row, active && styles.active]}
    >
      <Ico name={icon} size={18} color={active ? S.accentLight : S.text3} style={styles.icon} />
      <Text numberOfLines={1} style={[styles.label, active && styles.activeLabel]}>
        {label}
      </Text>
    </Hoverable>
  );
}

interface LiveStageProps {
  spaceId: string;
  onPress: (channel: SpaceChannel) => void;
}

/** Banner of the first live stage. Others have none. */
function LiveStage({ spaceId, onPress }: LiveStageProps) {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  // With no stages this is undefined, and the optional chaining below passes that on as the
  // channel id.
  const stage = useSpacesStore((state) => dataOf(state, spaceId).stages[0]);
  const channel = useChannel(spaceId, stage?.channelId);
  // Both are needed: the topic comes from the stage, and a press hands over the channel's record,
  // which may be absent although the stage is listed.
  if (!stage || !channel) return null;

  return (
    <Hoverable
      aria-label={`${t('spaces.side.liveStage')}, ${stage.topic}`}
      onPress={() => onPress(channel)}
      style={styles.stage}
    >
      <View style={styles.stageTexts}>
        <StatusPill text={t('spaces.side.liveStage')} />
        <Text numberOfLines={1} style={styles.topic}>
          {stage.topic}
        </Text>
      </View>
      <Ico name="radio" color={S.success} />
    </Hoverable>
  );
}

const useStyles = spacesStyles((S) => ({
  sidebar: { minWidth: 0, backgroundColor: S.bg1 },
  header: {
    minHeight: 48,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderColor: S.border,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  name: { flex: 1, color: S.text, fontSize: 15.5, fontWeight: '700' },
  list: { padding: 8, paddingBottom: 20, gap: 1 },
  apart: { marginTop: 14 },
  row: {
    minHeight: 32,
    paddingHorizontal: 8,
    borderRadius: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  active: { backgroundColor: S.active },
  icon: { marginHorizontal: 1 },
  label: { flex: 1, color: S.text2, fontSize: 14, fontWeight: '500' },
  activeLabel: { color: S.text, fontSize: 14, fontWeight: '700' },
  stage: {
    marginTop: 8,
    padding: 10,
    borderRadius: 8,
    borderWidth: 1,
    borderColor: S.successLine,
    backgroundColor: S.successTint,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  stageTexts: { flex: 1, gap: 3 },
  topic: { color: S.text, fontSize: 14, fontWeight: '600' },
}));
