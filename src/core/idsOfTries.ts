import { currentSession } from './auth/session';
import { generateUUID, isRefusal, isTooFast } from './backend';

/**
 * For what the server knows by an id of this device. When only the answer was lost, the next try for
 * the same has the same id, and finds what the last one has made.
 */
export function idsOfTries() {
  const idsByInput = new Map<string, string>();
  return async <Made>(input: object, make: (id: string) => PromiseLike<Made>): Promise<Made> => {
    const wanted = JSON.stringify([currentSession()?.userId, input]);
    const id = idsByInput.get(wanted) ?? generateUUID();
    idsByInput.set(wanted, id);
    try {
      const made = await make(id);
      idsByInput.delete(wanted);
      return made;
    } catch (error) {
      // What the last try has made may be deleted by now, and its id is refused from then on.
      if (isRefusal(error) && !isTooFast(error)) idsByInput.delete(wanted);
      throw error;
    }
  };
}
