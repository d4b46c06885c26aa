export interface Position {
  lat: number;
  lng: number;
  /** Accuracy in metres. */
  acc?: number;
}

/** Returns the device's current position, or null if the person doesn't allow it. */
export async function readPosition(): Promise<Position | null> {
  const { Accuracy, getCurrentPositionAsync, requestForegroundPermissionsAsync } = await import(
    'expo-location'
  );
  if (!(await requestForegroundPermissionsAsync()).granted) return null;
  const { coords } = await getCurrentPositionAsync({ accuracy: Accuracy.High });
  return { lat: coords.latitude, lng: coords.longitude, acc: coords.accuracy ?? undefined };
}

/**
 * Returns the parts of the address at a position, from the house to the region. Unknown parts are
 * null.
 */
export async function describePlace({ lat, lng }: Position): Promise<(string | null)[]> {
  const { reverseGeocodeAsync } = await import('expo-location');
  const [place] = await reverseGeocodeAsync({ latitude: lat, longitude: lng });
  if (!place) return [];
  return [place.name, place.street, place.district ?? place.subregion, place.city, place.region];
}
