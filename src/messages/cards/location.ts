import type { LocationCard } from '@/core/storage/messageExt';
import { isNumber, isObject, trimmedTextOf } from '../format/untrusted';

/** What to look for on the map follows, encoded. */
export const MAPS_SEARCH = 'https://www.google.com/maps/search/?api=1&query=';

export function parseLocation(value: unknown): LocationCard | null {
  if (!isObject(value)) return null;
  const { lat, lng, acc } = value;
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

const toTenCentimetres = (degrees: number) => Math.round(degrees * 1_000_000) / 1_000_000;
