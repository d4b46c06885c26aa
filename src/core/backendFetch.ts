import { noticeServerTime } from './serverClock';

/** A line can be lost without a word; then a request would wait for ever. */
const ANSWER_LIMIT_MS = 20_000;

/** Requests to the database are given up in time, and their answers tell what time it is. */
export const backendFetch: typeof fetch = async (input, init) => {
  // Files may take long, and answers of other services can come from a cache.
  if (!String(input).includes('/rest/v1/')) return fetch(input, init);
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
