/*
 * Serves media files for GET requests and JSON actions for everything else. An action needs a
 * signed-in caller, and those that reach the provider are first charged through `pay_gif_search`.
 * Media addresses in results and categories are replaced by signed paths, which `fetchMedia` later
 * opens with the same secret. Nothing is stored between the two requests, because the path itself
 * carries the address, its last day and the proof.
 */
import {
  asCaller,
  passOn,
  publicKey,
  refuse,
  type Settings,
  secretKey,
} from '../_shared/backend.ts';
import { giphy } from './giphy.ts';
import { klipy } from './klipy.ts';
import { openMediaPath, toMediaPath } from './mediaPath.ts';
import type { Kind, Media, Page, Provider } from './provider.ts';
import { tenor } from './tenor.ts';

const MAX_ADDRESSES = 60;
const MAX_TEXT = 500;
const PLAYABLE = /^(image\/(gif|jpeg|png|webp)|video\/mp4)$/;

/**
 * Searches GIFs and stickers and downloads them for the app, so that phones never contact the
 * provider.
 */
export async function handle(request: Request, settings: Settings): Promise<Response> {
  const secret = secretKey(settings);
  if (!secret) return refuse(503, 'GIF search is unavailable');
  // Comes before the sign-in check, because the signature in the path takes the place of a
  // sign-in.
  if (request.method === 'GET') return fetchMedia(request, secret);

  if (!(await isSignedIn(request, settings))) return refuse(401, 'Not signed in');
  // A body that is not JSON becomes an empty object, so reading its fields can't throw.
  const wish = Object(await request.json().catch(() => null));
  const provider = chooseProvider(settings);
  const sign = (address: string) => toMediaPath(address, secret);

  if (wish.action === 'status')
    return Response.json({ configured: provider !== null, provider: provider?.name });
  if (wish.action === 'sign') {
    const addresses = Array.isArray(wish.urls) ? wish.urls.slice(0, MAX_ADDRESSES) : [];
    // An address that is not accepted becomes an empty string in its place, so paths and addresses
    // keep the same order. Addresses after the first 60 are dropped.
    return Response.json({ paths: await Promise.all(addresses.map(String).map(sign)) });
  }
  if (!provider) return refuse(503, 'GIF search isn’t set up on this server yet.');
  // Each person has a limit, because the provider's own limit is low and shared by everybody.
  const { error, status } = await asCaller(request, settings).rpc('pay_gif_search');
  if (error) return passOn({ error, status });
  try {
    // Without `await`, a rejected promise would leave the function before `catch` could turn it
    // into a 502.
    return await askProvider(provider, wish, sign);
  } catch (error) {
    console.error('[gifs]', provider.name, wish.action, String(error));
    return refuse(502, 'GIF search failed');
  }
}

async function isSignedIn(request: Request, settings: Settings): Promise<boolean> {
  const authorization = request.headers.get('authorization') ?? '';
  const apikey = publicKey(settings);
  const user = await fetch(`${settings.SUPABASE_URL}/auth/v1/user`, {
    headers: { authorization, apikey },
  });
  return user.ok;
}

/** The provider whose API key is in the settings. */
function chooseProvider({ KLIPY_API_KEY, TENOR_API_KEY, GIPHY_API_KEY }: Settings) {
  // With several keys set, the first in this order wins: KLIPY, Tenor, GIPHY.
  if (KLIPY_API_KEY) return klipy(KLIPY_API_KEY);
  if (TENOR_API_KEY) return tenor(TENOR_API_KEY);
  return GIPHY_API_KEY ? giphy(GIPHY_API_KEY) : null;
}

type Sign = (address: string) => Promise<string>;

async function askProvider(
  provider: Provider,
  wish: Record<string, unknown>,
  sign: Sign,
): Promise<Response> {
  const kind = wish.kind === 'stickers' ? 'stickers' : 'gifs';
  switch (wish.action) {
    case 'search':
    case 'trending':
      return Response.json(await findPage(provider, kind, wish, sign));
    case 'categories':
      return Response.json({ categories: await findCategories(provider, kind, sign) });
    case 'share':
      // Sharing is optional for a provider. One without it still gets the empty success response.
      await provider.share?.(kind, textOf(wish.slug), textOf(wish.q));
      return Response.json({});
    default:
      return refuse(400, 'The action is not known.');
  }
}

async function findPage(
  provider: Provider,
  kind: Kind,
  wish: Record<string, unknown>,
  sign: Sign,
): Promise<object> {
  // Trending ignores `q`, since an empty query is what selects it. The limit is 24 if it is
  // missing, zero or not a number, and otherwise kept between 8 and 50: 3 becomes 8, and 200
  // becomes 50.
  const page: Page = await provider.find({
    kind,
    query: wish.action === 'search' ? textOf(wish.q) : '',
    cursor: textOf(wish.pos),
    limit: Math.min(Math.max(Number(wish.limit) || 24, 8), 50),
    ad: wish.ad ? Object(wish.ad) : undefined,
  });
  // Takes `url` out and puts `path` in, so the app receives no direct address of the file.
  const withPath = async ({ url, ...media }: Media) => ({ ...media, path: await sign(url) });
  const results = page.results.map(async ({ preview, send, ...result }) => ({
    ...result,
    preview: await withPath(preview),
    send: await withPath(send),
  }));
  return { ...page, results: await Promise.all(results), provider: provider.name };
}

async function findCategories(provider: Provider, kind: Kind, sign: Sign): Promise<object[]> {
  const categories = (await provider.categories?.(kind)) ?? [];
  return Promise.all(
    categories.map(async ({ preview, ...category }) => ({
      ...category,
      preview: await sign(preview),
    })),
  );
}

async function fetchMedia(request: Request, secret: string): Promise<Response> {
  const address = await openMediaPath(new URL(request.url).searchParams, secret);
  if (!address) return refuse(403, 'This address is not valid any more.');
  const range = request.headers.get('range');
  // `identity` asks for uncompressed bytes, so that the length and range headers passed on below
  // fit the body.
  const media = await fetch(address, {
    headers: { 'accept-encoding': 'identity', ...(range && { range }) },
    // A redirect could lead to any other host.
    redirect: 'error',
  }).catch(() => null);
  const type = media?.headers.get('content-type') ?? '';
  // The type has to match completely, so even `image/gif` with a parameter after it is refused.
  // Partial responses (206) count as ok.
  if (!media?.ok || !PLAYABLE.test(type)) return refuse(502, 'Could not download the GIF');

  // 86,400 seconds are one day, as long as `toMediaPath` keeps returning the same path. `nosniff`
  // holds browsers to the type checked above.
  const headers = new Headers({
    'cache-control': 'public, max-age=86400',
    'x-content-type-options': 'nosniff',
  });
  for (const name of ['content-type', 'content-length', 'content-range', 'accept-ranges']) {
    const value = media.headers.get(name);
    if (value) headers.set(name, value);
  }
  // The body is streamed on rather than read into memory. The provider's status is kept, because
  // 206 has to accompany a content range.
  return new Response(media.body, { status: media.status, headers });
}

/**
 * Anything but a string counts as empty, so the providers can rely on getting text of at most 500
 * characters.
 */
const textOf = (value: unknown): string =>
  typeof value === 'string' ? value.trim().slice(0, MAX_TEXT) : '';
