/*
 * Draws a shared place as one large link that opens a map at its coordinates. The whole card is
 * the pressable, so the row at the bottom only looks like a button and has no handler of its own.
 */
import { StyleSheet, View } from 'react-native';
import Svg, { Circle, Path } from 'react-native-svg';
import type { LocationCard } from '@/core/storage/messageExt';
import { useT } from '@/i18n/translate';
import { coordinatesText, mapsUrl } from '@/messages/cards/location';
import { openLink } from '@/platform/system/otherApps';
import { Icon } from '@/ui/icons/Icon';
import { Card, CardHead, CardPressable, CardRow, CardText } from './CardParts';
import { useInk } from './cardContext';

export function LocationBubble({ location }: { location: LocationCard }) {
  const t = useT();
  const ink = useInk();
  // The title is the name, else the address, else a general text. The address gets its own line
  // only beside a name, so a place with just an address doesn't show it twice.
  const { lat, lng, name, address } = location;
  return (
    <CardPressable
      role="link"
      aria-label={t('attach.openMaps')}
      onPress={() => openLink(mapsUrl(lat, lng))}
    >
      <Card>
        <MapArt />
        <CardHead icon="mapPin" label={t('attach.location')} />
        <View>
          <CardText kind="name" numberOfLines={2}>
            {name ?? address ?? t('attach.sharedLocation')}
          </CardText>
          {name && address && (
            <CardText kind="bodyMuted" numberOfLines={2}>
              {address}
            </CardText>
          )}
          <CardText kind="caption" ink="muted">
            {coordinatesText(location)}
          </CardText>
        </View>
        <CardRow style={[styles.open, { backgroundColor: ink.chip }]}>
          <Icon name="navigate" size={16} color={ink.accent} />
          <CardText kind="label" ink="accent">
            {t('attach.openMaps')}
          </CardText>
        </CardRow>
      </Card>
    </CardPressable>
  );
}

/**
 * Fixed, while the streets take the ink of the bubble, so the pin looks the same on own and other
 * messages.
 */
const AMBER = '#E0A43C';
/**
 * Streets that leave the picture run about 10 units past the viewBox of 284 by 140, so that their
 * ends are cut off instead of showing. Each path is also its React key and must be unique.
 */
const STREETS = [
  { width: 10, opacity: 0.35, d: 'M-10 104C60 96 110 112 170 96S250 60 294 64M84-10L104 150' },
  { width: 6, opacity: 0.22, d: 'M-10 34L294 18M206-10L222 150M20 150L44-10' },
  {
    width: 3,
    opacity: 0.14,
    d: 'M-10 68L92 62M150-10L156 26M160 100L168 150M214 112L294 122M254-10L262 66',
  },
];

/**
 * A drawing with the same streets for every place. Loading a real map would tell the map's host
 * where people are.
 */
function MapArt() {
  const ink = useInk();
  return (
    <View style={[styles.map, { backgroundColor: ink.chip }]}>
      <Svg
        aria-hidden
        width="100%"
        height="100%"
        viewBox="0 0 284 140"
        preserveAspectRatio="xMidYMid slice"
      >
        {STREETS.map(({ width, opacity, d }) => (
          <Path key={d} d={d} fill="none" stroke={ink.text} strokeWidth={width} opacity={opacity} />
        ))}
        <Circle cx={142} cy={66} r={32} fill={AMBER} opacity={0.2} />
        <Path d="M142 86c-8-10-14-17-14-25a14 14 0 0 1 28 0c0 8-6 15-14 25z" fill={AMBER} />
        <Circle cx={142} cy={61} r={5} fill="#FFFFFF" />
      </Svg>
    </View>
  );
}

/**
 * The map is as high as the viewBox in MapArt. On a card 240 wide the scale stays 1 and "slice"
 * cuts 22 units from each side, while the pin at x 142 stays in the middle.
 */
const styles = StyleSheet.create({
  map: { height: 140, overflow: 'hidden', borderRadius: 12 },
  open: { minHeight: 38, justifyContent: 'center', gap: 6, borderRadius: 12 },
});
