/*
 * Draws an icon by its icon-font name, from the app's own set where that has a counterpart and
 * from the font otherwise. `ALIASES` is written from own icon to font names, because several font
 * names share one drawing. When the module loads, it is turned round into `OWN_ICONS`, which the
 * component reads on each render. The font is imported only as a type here, to check names.
 */
import type Ionicons from '@expo/vector-icons/Ionicons';
import type { StyleProp, ViewStyle } from 'react-native';
import { FontGlyph } from '@/ui/icons/Glyph';
import { Icon, type IconName, isIconName } from '@/ui/icons/Icon';
import { useS } from './tokens';

/**
 * The keys of the font's glyph table, so a misspelt name is a type error.
 */
export type IcoName = keyof typeof Ionicons.glyphMap;

interface IcoProps {
  name: IcoName;
  size?: number;
  color?: string;
  style?: StyleProp<ViewStyle>;
}

/**
 * Icons are named as in the icon font. If the app's own set has a similar icon, that one is drawn.
 */
export function Ico({ name, size = 20, color, style }: IcoProps) {
  const S = useS();
  // Both kinds of icon get the same size, colour and style, so a caller can't tell from the props
  // which one is drawn.
  const look = { size, color: color ?? S.text2, style };
  const own = OWN_ICONS.get(name) ?? '';
  // `Object.entries` widens the keys of `ALIASES` to plain strings. The check narrows `own` back
  // to `IconName`, which `Icon` needs.
  return isIconName(own) ? <Icon name={own} {...look} /> : <FontGlyph name={name} {...look} />;
}

/**
 * A font name belongs under one key only, because a later entry would replace an earlier one in
 * the map. Names under the same key look the same on screen, such as `mic-off` and
 * `mic-off-outline`.
 */
const ALIASES: Partial<Record<IconName, IcoName[]>> = {
  plus: ['add', 'add-circle', 'add-circle-outline'],
  close: ['close', 'close-circle', 'remove'],
  back: ['arrow-back'],
  forwardChevron: ['chevron-forward'],
  down: ['chevron-down', 'arrow-down-circle-outline', 'arrow-down'],
  chevronUp: ['chevron-up', 'arrow-up-circle-outline', 'arrow-up'],
  send: ['send'],
  smile: ['happy-outline'],
  mic: ['mic'],
  micOff: ['mic-off', 'mic-off-outline'],
  speaker: ['headset', 'volume-high', 'volume-high-outline', 'radio-outline', 'radio', 'cellular'],
  speakerOff: ['volume-mute', 'volume-mute-outline'],
  video: ['videocam', 'videocam-outline'],
  videoOff: ['videocam-off'],
  screen: ['desktop-outline'],
  phone: ['call'],
  users: ['people', 'people-outline'],
  user: ['person', 'person-outline'],
  userPlus: ['person-add', 'person-add-outline'],
  search: ['search'],
  sliders: ['settings-sharp', 'settings-outline'],
  bell: ['notifications-outline'],
  lock: ['lock-closed', 'lock-closed-outline'],
  shieldCheck: ['shield-checkmark', 'shield-checkmark-outline'],
  shield: ['shield', 'shield-outline', 'shield-half-outline'],
  globe: ['globe-outline', 'globe'],
  megaphone: ['megaphone-outline'],
  chat: [
    'chatbox-outline',
    'chatbubbles-outline',
    'chatbubbles',
    'chatbubble-outline',
    'chatbubble-ellipses-outline',
    'chatbubble',
    'chatbox-ellipses-outline',
  ],
  pin: ['pin-outline', 'pin'],
  reply: ['git-branch-outline', 'arrow-undo', 'arrow-undo-outline'],
  more: ['ellipsis-horizontal'],
  edit: ['create-outline', 'text-outline'],
  trash: ['trash-outline'],
  copy: ['copy-outline'],
  link: ['link-outline', 'link'],
  checks: ['checkmark-done-outline'],
  check: ['checkmark'],
  checkCircle: ['checkmark-circle'],
  info: ['alert-circle', 'information-circle', 'information-circle-outline'],
  logout: ['exit-outline', 'log-out-outline'],
  ban: ['hammer-outline', 'ban'],
  clock: ['time-outline', 'time'],
  timer: ['timer-outline'],
  mail: ['mail-unread-outline'],
  image: ['image'],
  file: ['document-attach'],
  grid: ['list-outline', 'folder-outline', 'folder-open-outline'],
  spaces: ['planet-outline', 'planet'],
  navigate: ['compass'],
  refresh: ['swap-vertical', 'sync', 'git-compare-outline'],
  share: ['share-outline'],
  arrowRight: ['arrow-forward'],
  at: ['at-outline'],
  starFilled: ['ribbon'],
  fingerprint: ['finger-print-outline'],
};

/**
 * The entry for `close` becomes three pairs: close, close-circle and remove, each with the value
 * close. `as const` keeps a pair typed as a tuple, which the `Map` constructor requires.
 */
const OWN_ICONS = new Map(
  Object.entries(ALIASES).flatMap(([own, names]) => names.map((name) => [name, own] as const)),
);
