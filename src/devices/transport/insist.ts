import { lacksToken } from '@/core/backend';
import { keepTimersRunning } from '@/platform/calls/inBackground';
import { type CancelFlag, pause, stopIfCancelled } from './transferProgress';
import { CANCELLED_THERE } from './transferRepository';

const RETRY_PAUSES_MS = [500, 1000, 2000, 4000];
const LONGEST_PAUSE_MS = 4000;
const NOT_PERMITTED = '42501';
/** Nothing was found that could be approved. For a link it is the status 404. */
const NO_SUCH_CODE = 'P0002';

/** Retries for some seconds, or for as long as `patienceMs`. Only for requests that can be repeated. */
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
      // The app may have been left.
      const letTimersRest = keepTimersRunning();
      await pause(RETRY_PAUSES_MS[attempt] ?? LONGEST_PAUSE_MS);
      letTimersRest();
      stopIfCancelled(cancel);
    }
}

/**
 * For each piece of a history. Giving up deletes all pieces that were uploaded, and sending them again
 * costs more allowance than is left.
 */
export const insistFor10Minutes = <Answer>(request: () => Promise<Answer>, cancel?: CancelFlag) =>
  insist(request, 10 * 60_000, cancel);
