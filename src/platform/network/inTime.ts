/**
 * Limits a request, because a connection can break without an error and would then be waited for
 * forever. Once the time is over, the request fails as without a connection.
 *
 * @param cancelled aborts the request as well
 * @param work gets the signal for its request, and a function that starts a new limit, to be called
 *   when a part of the response has arrived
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
