export interface Position {
  lat: number;
  lng: number;
  /** Metres. */
  acc?: number;
}

/** Where the device is now; null when the person does not allow it. */
export async function readPosition(): Promise<Position | null> {
  const { Accuracy, getCurrentPositionAsync, requestForegroundPermissionsAsync } = await import(
    'expo-location'
  );
  if (!(await requestForegroundPermissionsAsync()).granted) return null;
  const { coords } = await getCurrentPositionAsync({ accuracy: Accuracy.High });
  return { lat: coords.latitude, lng: coords.longitude, acc: coords.accuracy ?? undefined };
}

/** The parts of the address there, from the house to the region, as far as the system knows them. */
export async function describePlace({ lat, lng }: Position): Promise<(string | null)[]> {
  const { reverseGeocodeAsync } = await import('expo-location');
  const [place] = await reverseGeocodeAsync({ latitude: lat, longitude: lng });
  if (!place) return [];
  return [place.name, place.street, place.district ?? place.subregion, place.city, place.region];
}
