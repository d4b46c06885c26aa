import { onSignedOut } from '@/core/auth/signOutSteps';
import { supabase } from '@/core/backend';
import { serverNow } from '@/core/serverClock';

export interface IceServer {
  urls: string[];
  username?: string;
  credential?: string;
}

export interface PeerConfig {
  iceServers: IceServer[];
  iceTransportPolicy: 'all';
}

const STUN_HOSTS = process.env.EXPO_PUBLIC_STUN_HOSTS ?? 'stun.l.google.com,stun1.l.google.com';
/** STUN servers, which tell a device its public address. */
export const DEFAULT_STUN = sanitizeIceServers([
  { urls: STUN_HOSTS.match(/[^\s,]+/g)?.map((host) => `stun:${host}:19302`) },
]);
/** How long a call waits for the list of relay servers. */
const ANSWER_LIMIT_MS = 5000;

let relays: { servers: Promise<IceServer[]>; expiresAt: number } | null = null;

export async function getPeerConfig(): Promise<PeerConfig> {
  return { iceServers: [...DEFAULT_STUN, ...(await getTurnServers())], iceTransportPolicy: 'all' };
}

export const prefetchIceServers = (): void => void getTurnServers();

/** Returns an empty list if the request fails, because most calls work without relay servers. */
function getTurnServers(): Promise<IceServer[]> {
  if (relays && relays.expiresAt > serverNow()) return relays.servers;
  const fetching = { servers: fetchServers(), expiresAt: Number.POSITIVE_INFINITY };
  relays = fetching;
  return fetching.servers;

  async function fetchServers(): Promise<IceServer[]> {
    const request = { body: {}, timeout: ANSWER_LIMIT_MS };
    const { data, error } = await supabase.functions.invoke('turn-credentials', request);
    if (error) console.info('[Calls] TURN unavailable, using STUN only:', error.message);
    const keptSeconds = Math.max(60, (Number(data?.ttl) || 3600) / 2);
    fetching.expiresAt = error ? 0 : serverNow() + keptSeconds * 1000;
    return sanitizeIceServers(data?.iceServers);
  }
}

/** Drops servers that would make a connection throw, such as a relay without credentials. */
export function sanitizeIceServers(servers: unknown): IceServer[] {
  if (!Array.isArray(servers)) return [];
  return servers.flatMap((server) => {
    const { urls: given, username, credential } = server ?? {};
    const canRelay = [username, credential].every((text) => typeof text === 'string' && text);
    const usable = canRelay ? /^(stun|turns?):\S/i : /^stun:\S/i;
    const urls = [given].flat().filter((url) => typeof url === 'string' && usable.test(url));
    if (urls.length === 0) return [];
    return canRelay ? { urls, username, credential } : { urls };
  });
}

// The credentials of relay servers identify the person, so forget them after signing out.
onSignedOut(() => {
  relays = null;
});
