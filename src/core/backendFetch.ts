import { noticeServerTime } from './serverClock';

/** A line can be lost without a word; then a request would wait for ever. */
const ANSWER_LIMIT_MS = 20_000;

/** Requests to the database are given up in time, and their answers tell what time it is. */
export const backendFetch: typeof fetch = async (input, init) => {
  const address = String(input);
  if (address.includes('/auth/v1/')) return countingFromNow(await fetch(input, init));
  // Files may take long, and answers of other services can come from a cache.
  if (!address.includes('/rest/v1/')) return fetch(input, init);
  const givingUp = new AbortController();
  const timer = setTimeout(() => givingUp.abort(), ANSWER_LIMIT_MS);
  try {
    const response = await fetch(input, { ...init, signal: givingUp.signal });
    const time = Date.parse(response.headers.get('date') ?? '');
    if (time) noticeServerTime(time);
    return response;
  } catch (error) {
    // So the client tries again where that is safe.
    throw givingUp.signal.aborted ? new TypeError('Network request failed') : error;
  } finally {
    clearTimeout(timer);
  }
};

/**
 * By the server's clock, a new session would be over at once for a device that is an hour ahead, and
 * long after its end for one that is behind. Untold when that is, the client counts from now.
 */
function countingFromNow(response: Response): Response {
  const read = response.json.bind(response);
  response.json = async () => ({ ...(await read()), expires_at: undefined });
  return response;
}
