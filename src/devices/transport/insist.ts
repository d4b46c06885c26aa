import { lacksToken } from '@/core/backend';
import { keepTimersRunning } from '@/platform/calls/inBackground';
import { type CancelFlag, pause, stopIfCancelled } from './transferProgress';
import { CANCELLED_THERE } from './transferRepository';

const RETRY_PAUSES_MS = [500, 1000, 2000, 4000];
const LONGEST_PAUSE_MS = 4000;
const NOT_PERMITTED = '42501';
/** The server found nothing to approve. For a link, it responds with the status 404 instead. */
const NO_SUCH_CODE = 'P0002';

/**
 * Retries a request for some seconds, or for `patienceMs`. Only for requests that can be repeated.
 */
export async function insist<Answer>(
  request: () => Promise<Answer>,
  patienceMs = 0,
  cancel?: CancelFlag,
): Promise<Answer> {
  const givesUpAt = Date.now() + patienceMs;
  for (let attempt = 0; ; attempt++)
    try {
      return await request();
    } catch (error) {
      const { code, status } = Object(error);
      if (code === NOT_PERMITTED && !lacksToken(error))
        throw new Error(CANCELLED_THERE, { cause: error });
      const isOver = attempt >= RETRY_PAUSES_MS.length && Date.now() >= givesUpAt;
      if (isOver || code === NO_SUCH_CODE || status === 404) throw error;
      // The person may have left the app, which would stop the timer.
      const letTimersRest = keepTimersRunning();
      await pause(RETRY_PAUSES_MS[attempt] ?? LONGEST_PAUSE_MS);
      letTimersRest();
      stopIfCancelled(cancel);
    }
}

/**
 * Use this for each chunk of a history. Giving up deletes all uploaded chunks, and sending them
 * again would need more allowance than is left.
 */
export const insistFor10Minutes = <Answer>(request: () => Promise<Answer>, cancel?: CancelFlag) =>
  insist(request, 10 * 60_000, cancel);
