import { utf8 } from '@/core/crypto/bytes';
import { MINI_APP_ID_LABEL } from '@/core/crypto/labels';
import { MAX_BOT_DATA_BYTES, utf8Length } from '@/messages/cards/extensionPayload';
import { isObject, matches, readJson } from '@/messages/format/untrusted';
import type { Sodium } from '@/platform/crypto/sodium';

/** The messages between a mini app's page and the app. */

export type BridgeRequest =
  | { id: string; method: 'close' | 'getUser' }
  /** `data` is JSON. */
  | { id: string; method: 'sendData'; data: string };

export type BridgeOutcome = { ok: true; result: unknown } | { ok: false; error: string };
export type BridgeResponse = { halu: 1; id: string } & BridgeOutcome;

const MAX_REQUEST_LENGTH = 2 * MAX_BOT_DATA_BYTES + 512;
const REQUEST_ID = /^[\w-]{1,64}$/;
const ORIGIN = /^https:\/\/[a-z\d.-]+(:\d{1,5})?(?=[/?#]|$)/i;

/**
 * Reads a page's message, which is text from a web view or a value from a frame. Returns null for
 * messages that get no response.
 */
export function parseBridgeMessage(raw: unknown): BridgeRequest | null {
  if (typeof raw === 'string' && raw.length > MAX_REQUEST_LENGTH) return null;
  const value = typeof raw === 'string' ? readJson(raw) : raw;
  if (!isObject(value) || value.halu !== 1 || !matches(value.id, REQUEST_ID)) return null;
  const { id, method } = value;
  if (method === 'close' || method === 'getUser') return { id, method };
  if (method !== 'sendData') return null;
  const data = toJson(value.data);
  return data && utf8Length(data) <= MAX_BOT_DATA_BYTES ? { id, method, data } : null;
}

export const httpsOrigin = (address: string): string | null =>
  ORIGIN.exec(address)?.[0].toLowerCase() ?? null;

/** Whether the address belongs to the mini app. Only such pages may load and send requests. */
export function isAllowedNavigation(target: string, miniAppUrl: string): boolean {
  const origin = httpsOrigin(target);
  return target === 'about:blank' || (origin !== null && origin === httpsOrigin(miniAppUrl));
}

/**
 * The user id that a mini app gets. It is the same on all of the person's devices, but differs for
 * each bot.
 */
export const opaqueUserId = (sodium: Sodium, userId: string, botUserId: string): string =>
  sodium.to_hex(
    sodium.crypto_generichash(16, utf8(`${MINI_APP_ID_LABEL}|${botUserId}|${userId}`), null),
  );

export const bridgeResponse = (id: string, outcome: BridgeOutcome): BridgeResponse => ({
  halu: 1,
  id,
  ...outcome,
});

/**
 * Returns the script that passes a response to the page in a web view. The script checks the page's
 * origin first, because another site may have been opened since the request. On Android, a form can
 * do that without the app being asked.
 */
export function responseInjection(response: BridgeResponse, miniAppUrl: string): string {
  const literal = JSON.stringify(response)
    .replaceAll('\u2028', '\\u2028')
    .replaceAll('\u2029', '\\u2029');
  const origin = JSON.stringify(httpsOrigin(miniAppUrl));
  const isThere = `(location.origin === ${origin} || location.href === 'about:blank')`;
  return `if (${isThere} && window.__haluBridge) window.__haluBridge.receive(${literal}); true;`;
}

function toJson(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    // A frame can send values that JSON can't represent, such as circular ones.
    return undefined;
  }
}
