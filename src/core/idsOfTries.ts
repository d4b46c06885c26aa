import { currentSession } from './auth/session';
import { generateUUID, isRefusal, isTooFast } from './backend';

/**
 * Returns a function that creates something on the server under an id from this device. If only the
 * response was lost, a retry with the same input has the same id, and so finds what the last
 * attempt has created.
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
      // Use a new id after a refusal. What the last attempt has created may be deleted, and then
      // the server refuses its id.
      if (isRefusal(error) && !isTooFast(error)) idsByInput.delete(wanted);
      throw error;
    }
  };
}
