/*
 * Draws the narrow bar for switching between the home view, the spaces and some actions. Its
 * buttons are built on RailButton, which handles hover, the selection marker, the badge and the
 * spoken label, and passes an isLit flag to a function that draws the button's face. On hover,
 * RailButton reports its name and box through the ShowTip context, and ServerRail places the name
 * beside it. Selection and unread state come from the stores, so a press only has to change a
 * store or navigate.
 */
import { router } from 'expo-router';
import { type ComponentRef, createContext, type ReactNode, use, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTx } from '@/i18n/phrases';
import { useT } from '@/i18n/translate';
import { useTotalUnread } from '@/messages/list/chatsStore';
import { HaluMark } from '@/ui/brand/HaluMark';
import { ScrollArea } from '@/ui/ScrollArea';
import { canHover, useLayout } from '@/ui/useLayout';
import { Badge } from '../kit/Badge';
import { Hoverable } from '../kit/Hoverable';
import { Ico, type IcoName } from '../kit/Ico';
import { SpaceIcon } from '../kit/SpaceIcon';
import { glass, spacesStyles, useS } from '../kit/tokens';
import { useSpace, useUnread } from '../state/selectors';
import { myVoiceState } from '../state/spacesState';
import { useSpacesStore } from '../state/spacesStore';
import { useSpacesHome } from './spacesHomeStore';

/**
 * Side of a button in the rail. The tip's box has the same height and centres its text, so the
 * name lines up with the button's middle.
 */
const SIZE = 48;

type Box = ComponentRef<typeof View>;

/**
 * Shows a button's name beside it, or hides the name if the box is null. The rail renders it,
 * because the scroll view would clip it.
 */
const ShowTip = createContext<(label: string, box: Box | null) => void>(() => {});

/** The bar with the person's chats and spaces, and buttons to create or find spaces. */
export function ServerRail() {
  const t = useT();
  const styles = useStyles();
  const { isWide } = useLayout();
  const { top, bottom } = useSafeAreaInsets();
  const spaceOrder = useSpacesStore((state) => state.spaceOrder);
  const rail = useRef<Box>(null);
  const [tip, setTip] = useState<{ label: string; top: number } | null>(null);

  // Both boxes are measured in viewport coordinates, so their difference is the distance from the
  // rail's upper edge. With the button at y 180 and the rail at y 20, top becomes 160, which
  // already allows for how far the list is scrolled.
  function showTip(label: string, box: Box | null) {
    // Clears the tip when the pointer leaves, and on devices that can't hover, where the measuring
    // below isn't reached.
    if (!box || !rail.current || !canHover()) return setTip(null);
    setTip({ label, top: box.getBoundingClientRect().y - rail.current.getBoundingClientRect().y });
  }

  return (
    <View
      ref={rail}
      role="navigation"
      style={[styles.rail, { paddingTop: top + (isWide ? 12 : 8), paddingBottom: bottom + 10 }]}
    >
      <ShowTip value={showTip}>
        <HomeButton />
        <View style={styles.separator} />
        <ScrollArea contentContainerStyle={styles.items}>
          {spaceOrder.map((spaceId) => (
            <RailItem key={spaceId} spaceId={spaceId} />
          ))}
          {spaceOrder.length > 0 && <View style={styles.separator} />}
          <RailAction
            icon="add"
            tone="accent"
            label={t('spaces.rail.create')}
            onPress={() => router.navigate('/space/create')}
          />
          <RailAction
            icon="compass"
            tone="success"
            label={t('spaces.rail.discover')}
            onPress={() => router.navigate('/space/discover')}
          />
        </ScrollArea>
        <View style={styles.separator} />
        {!isWide && (
          <RailAction
            icon="settings-sharp"
            label={t('spaces.rail.settings')}
            onPress={() => router.navigate('/space/preferences')}
          />
        )}
        <RailAction
          icon="exit-outline"
          label={t('spaces.rail.backToHalu')}
          onPress={() => router.dismissTo('/(tabs)/chats')}
        />
      </ShowTip>
      {tip && (
        <View aria-hidden style={[styles.tipPlace, { top: tip.top }]}>
          <Text numberOfLines={1} style={styles.tip}>
            {tip.label}
          </Text>
        </View>
      )}
    </View>
  );
}

function HomeButton() {
  const t = useT();
  const S = useS();
  const styles = useStyles();
  const count = useTotalUnread();
  const home = useSpacesHome((state) => state.home);
  const openHome = useSpacesHome((state) => state.openHome);

  return (
    <RailButton
      name={t('spaces.rail.home')}
      spoken={count > 0 ? t('spaces.rail.homeUnread', { count }) : undefined}
      selected={home}
      unread={count > 0}
      count={count}
      onPress={() => openHome()}
    >
      {(isLit) => (
        <View style={[styles.disc, isLit && [styles.lit, { backgroundColor: S.accent }]]}>
          <HaluMark size={30} />
        </View>
      )}
    </RailButton>
  );
}

function RailItem({ spaceId }: { spaceId: string }) {
  const t = useT();
  const tx = useTx();
  const S = useS();
  const styles = useStyles();
  const space = useSpace(spaceId);
  const { unread, mentions } = useUnread(spaceId);
  const home = useSpacesHome((state) => state.home);
  const isActive = useSpacesStore((state) => state.activeSpaceId === spaceId);
  // Compares inside the selector, so it causes a redraw only if the answer for this space changes,
  // not on each voice update.
  const isInVoice = useSpacesStore((state) => myVoiceState(state)?.spaceId === spaceId);
  // An id can be in the order while its space isn't available; such an item draws nothing. The
  // check follows the hooks, which React needs to run on each render.
  if (!space) return null;

  // Both steps matter, as the item counts as selected only if its space is active and home is
  // false. openSpace isn't awaited, so the press doesn't wait for it.
  function open() {
    useSpacesHome.getState().leaveHome();
    void useSpacesStore.getState().openSpace(spaceId);
  }

  const { name, iconUrl, accent } = space;
  // Used if there are no mentions. Otherwise their count is read out instead, even if the space is
  // also unread.
  const withMark = unread ? tx('{{name}}, unread', { name }) : name;

  return (
    <RailButton
      name={name}
      spoken={mentions > 0 ? t('spaces.side.mentions', { name, count: mentions }) : withMark}
      selected={isActive && !home}
      unread={unread}
      count={mentions}
      onPress={open}
    >
      {(isLit) => (
        <>
          <SpaceIcon name={name} url={iconUrl} accent={accent} active={isLit} />
          {isInVoice && (
            <View style={styles.voice}>
              <Ico name="volume-high" size={10} color={S.bg0} />
            </View>
          )}
        </>
      )}
    </RailButton>
  );
}

interface RailActionProps {
  icon: IcoName;
  label: string;
  tone?: 'accent' | 'success' | 'muted';
  onPress: () => void;
}

/**
 * Passes no selected value, so the button has no marker and is lit only while hovered. Lighting
 * swaps the colours: the tone moves from the icon to the disc behind it.
 */
function RailAction({ icon, label, tone = 'muted', onPress }: RailActionProps) {
  const S = useS();
  const styles = useStyles();
  const color = { accent: S.accent, success: S.success, muted: S.text2 }[tone];
  const onColor = tone === 'accent' ? S.onAccent : S.bg3;

  return (
    <RailButton name={label} onPress={onPress}>
      {(isLit) => (
        <View style={[styles.disc, isLit && [styles.lit, { backgroundColor: color }]]}>
          <Ico name={icon} size={22} color={isLit ? onColor : color} />
        </View>
      )}
    </RailButton>
  );
}

interface RailButtonProps {
  name: string;
  /** Read by screen readers instead of the name. */
  spoken?: string;
  /** Undefined for buttons that can't be selected. They have no marker at their left. */
  selected?: boolean;
  unread?: boolean;
  count?: number;
  onPress: () => void;
  children: (isLit: boolean) => ReactNode;
}

function RailButton({ name, spoken, selected, unread, count, onPress, children }: RailButtonProps) {
  const styles = useStyles();
  // Outside a provider this is the context's default, which does nothing, so the button still
  // works without tips.
  const showTip = use(ShowTip);
  const box = useRef<Box>(null);
  const [isHovered, setHovered] = useState(false);

  // The same event drives the local highlight and the rail's tip; a null box tells the rail to
  // hide the tip.
  function hover(isOver: boolean) {
    setHovered(isOver);
    showTip(name, isOver ? box.current : null);
  }

  // Picks the first state that applies: selected 40, hovered 20, unread 8, else 0, which leaves
  // the marker invisible. An unread space under the pointer gets 20, and a selected one stays at
  // 40.
  const pipHeight = (selected && 40) || (isHovered && 20) || (unread && 8) || 0;

  return (
    <View ref={box} style={styles.place}>
      {selected !== undefined && <View style={[styles.pip, { height: pipHeight }]} />}
      <Hoverable
        aria-label={spoken ?? name}
        aria-current={selected}
        hoverStyle={{}}
        onHoverIn={() => hover(true)}
        onHoverOut={() => hover(false)}
        onPress={onPress}
        style={styles.button}
      >
        {children(isHovered || selected === true)}
        <Badge count={count} style={styles.count} />
      </Hoverable>
    </View>
  );
}

/**
 * A disc is a circle with a radius of 48 / 2 = 24 and becomes a rounded square of radius 16 when
 * lit. The tip starts at 64 and its box reaches 64 + 260 = 324, far past the rail's width of 72,
 * so the rail's zIndex lifts it over what lies beside the rail. With pointerEvents set to none,
 * the tip doesn't catch the pointer there.
 */
const useStyles = spacesStyles((S) => ({
  rail: { width: 72, zIndex: 1, gap: 8 },
  items: { gap: 8, paddingTop: 2, paddingBottom: 20 },
  separator: {
    width: 32,
    height: 2,
    borderRadius: 1,
    alignSelf: 'center',
    backgroundColor: S.borderLight,
  },
  place: { alignItems: 'center', justifyContent: 'center' },
  pip: {
    position: 'absolute',
    left: 0,
    width: 4,
    borderTopRightRadius: 4,
    borderBottomRightRadius: 4,
    backgroundColor: S.text,
  },
  button: { width: SIZE, height: SIZE, borderRadius: 16, outlineOffset: 1 },
  disc: {
    flex: 1,
    borderRadius: SIZE / 2,
    backgroundColor: S.bg3,
    alignItems: 'center',
    justifyContent: 'center',
  },
  lit: { borderRadius: 16 },
  count: {
    position: 'absolute',
    right: -5,
    bottom: -5,
    minWidth: 22,
    minHeight: 22,
    paddingHorizontal: 3,
    borderRadius: 11,
    borderWidth: 3,
    borderColor: S.bg0,
  },
  voice: {
    position: 'absolute',
    top: -2,
    right: -3,
    width: 18,
    height: 18,
    borderRadius: 9,
    backgroundColor: S.success,
    alignItems: 'center',
    justifyContent: 'center',
  },
  tipPlace: {
    position: 'absolute',
    left: 64,
    width: 260,
    height: SIZE,
    alignItems: 'flex-start',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  tip: {
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: 6,
    backgroundColor: S.card,
    color: S.text,
    fontSize: 14,
    fontWeight: '600',
    ...glass.lift,
  },
}));
