import type * as phone from './position';

const LIMIT_MS = 30_000;

export const readPosition: typeof phone.readPosition = () =>
  new Promise((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(
      ({ coords }) =>
        resolve({ lat: coords.latitude, lng: coords.longitude, acc: coords.accuracy }),
      (error) =>
        error.code === error.PERMISSION_DENIED
          ? resolve(null)
          : reject(new Error('Your location could not be found.', { cause: error })),
      { enableHighAccuracy: true, timeout: LIMIT_MS },
    ),
  );

/** Browsers can't look up addresses, and Halu doesn't send the position to a service that could. */
export const describePlace: typeof phone.describePlace = async () => [];
