/*
 * Checks a shared location and builds the map links and the text shown for it. Coordinates outside
 * their range refuse the location, while a bad accuracy, name or address is only left out.
 */
import type { LocationCard } from '@/core/storage/messageExt';
import { isNumber, isObject, trimmedTextOf } from '../format/untrusted';

const MAPS = process.env.EXPO_PUBLIC_MAPS_URL || 'https://www.google.com';
const MAPS_SEARCH = `${MAPS}/maps/search/?api=1&query=`;

export function parseLocation(value: unknown): LocationCard | null {
  if (!isObject(value)) return null;
  const { lat, lng, acc } = value;
  // Checked before rounding, so 90.0000004 is refused and does not become 90.
  if (!isNumber(lat, -90, 90) || !isNumber(lng, -180, 180)) return null;
  return {
    lat: toTenCentimetres(lat),
    lng: toTenCentimetres(lng),
    acc: isNumber(acc, 0) && acc < 1_000_000 ? Math.round(acc) : undefined,
    name: trimmedTextOf(value.name, 128),
    address: trimmedTextOf(value.address, 256),
  };
}

export const mapsUrl = (lat: number, lng: number): string => `${MAPS_SEARCH}${lat},${lng}`;

/**
 * `encodeURIComponent` throws on half a surrogate pair, so `place` must be well-formed text.
 */
export const placeUrl = (place: string): string => MAPS_SEARCH + encodeURIComponent(place);

/** For example "12.97160, 77.59460  ·  ±20 m". */
export const coordinatesText = ({ lat, lng, acc }: LocationCard): string =>
  `${lat.toFixed(5)}, ${lng.toFixed(5)}${acc ? `  ·  ±${Math.round(acc)} m` : ''}`;

/**
 * Keeps six decimals: 12.3456785 becomes 12.345679.
 */
const toTenCentimetres = (degrees: number) => Math.round(degrees * 1_000_000) / 1_000_000;
