/**
 * Limits the time of a request, because a broken connection may not report an error, and the
 * request would then never end. After the timeout, the request fails as if offline.
 *
 * @param cancelled aborts the request as well
 *
 * @param work gets the signal for its request, and a function that restarts the timeout. It calls
 * that function whenever a part of the response arrives.
 */
export async function inTime<Result>(
  limitMs: number,
  cancelled: AbortSignal | null | undefined,
  work: (signal: AbortSignal, restart: (limitMs: number) => void) => Promise<Result>,
): Promise<Result> {
  const request = new AbortController();
  const end = () => request.abort(cancelled?.reason);
  let timer = setTimeout(end, limitMs);
  const restart = (nextLimitMs: number) => {
    clearTimeout(timer);
    timer = setTimeout(end, nextLimitMs);
  };
  if (cancelled?.aborted) end();
  cancelled?.addEventListener('abort', end);
  try {
    return await work(request.signal, restart);
  } catch (error) {
    const isTooLate = request.signal.aborted && !cancelled?.aborted;
    throw isTooLate ? new TypeError('Network request failed') : error;
  } finally {
    clearTimeout(timer);
    cancelled?.removeEventListener('abort', end);
  }
}
