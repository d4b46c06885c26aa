import { useEffect, useState } from 'react';
import { currentSession } from '@/core/auth/session';
import { serverNow } from '@/core/serverClock';
import { gifService } from '@/media/pickers/gifs/gifService';
import { isProviderUrl } from '../../model/spaceMedia';

// A message contains the provider's address of a GIF. The app never loads it, because the provider
// would learn who reads the message. Our server serves the same file under an address that it has
// signed.

const SIGNED_LIFE_MS = 6_000_000;
const REFUSED_LIFE_MS = 30_000;
const GATHERING_MS = 25;
const MAX_PER_REQUEST = 60;
const PATIENCE_MS = 12_000;

/** The signed address, or null if the server did not sign it. */
type Signed = string | null;

const known = new Map<string, { signed: Signed; until: number }>();
const asked = new Map<string, Promise<Signed>>();
const queue: { url: string; answer: (signed: Signed) => void }[] = [];

/** Returns the signed address. Requests within 25 ms are sent as one batch. Never rejects. */
export async function signedMediaUri(url: string): Promise<Signed> {
  const signed = freshFor(url);
  if (signed !== undefined) return signed;
  const answer =
    asked.get(url) ??
    new Promise<Signed>((answer) => {
      if (queue.push({ url, answer }) === 1) setTimeout(flush, GATHERING_MS);
    });
  asked.set(url, answer);
  return answer;
}

function freshFor(url: string): Signed | undefined {
  const entry = known.get(url);
  return entry && serverNow() < entry.until ? entry.signed : undefined;
}

function flush(): void {
  while (queue.length > 0) void sign(queue.splice(0, MAX_PER_REQUEST));
}

async function sign(batch: typeof queue): Promise<void> {
  const urls = batch.map(({ url }) => url);
  const addresses = currentSession()?.isDemo ? [] : await gifService.sign(urls);
  batch.forEach(({ url, answer }, place) => {
    const signed = addresses[place] ?? null;
    rememberSigned(url, signed);
    asked.delete(url);
    answer(signed);
  });
}

export function rememberSigned(url: string, signed: Signed): void {
  known.set(url, { signed, until: serverNow() + (signed ? SIGNED_LIFE_MS : REFUSED_LIFE_MS) });
}

/** Returns undefined until the server has answered, and null after 12 seconds without an answer. */
export function useSignedMedia(url: string): Signed | undefined {
  const [held, setHeld] = useState(() => ({ url, signed: freshFor(url) }));

  useEffect(() => {
    let isWanted = true;
    const giveUp = setTimeout(() => setHeld({ url, signed: null }), PATIENCE_MS);
    void signedMediaUri(url).then((signed) => {
      clearTimeout(giveUp);
      if (isWanted) setHeld({ url, signed });
    });
    return () => {
      isWanted = false;
      clearTimeout(giveUp);
    };
  }, [url]);

  return held.url === url ? held.signed : undefined;
}

/** Returns the provider's address that a signed address contains. */
export function originalUrl(signed: string): string | null {
  const [, encoded = ''] = /[?&]m=([\w-]{1,2800})/.exec(signed) ?? [];
  try {
    const url = atob(encoded.replaceAll('-', '+').replaceAll('_', '/'));
    return isProviderUrl(url) ? url : null;
  } catch {
    return null;
  }
}
