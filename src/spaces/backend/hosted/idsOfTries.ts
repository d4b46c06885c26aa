import { generateUUID } from '@/core/backend';

/**
 * For what the server knows by an id of this device. When only the answer was lost, the next try for
 * the same has the same id, and finds what the last one has made.
 */
export function idsOfTries() {
  const idsByInput = new Map<string, string>();
  return async <Made>(input: object, make: (id: string) => Promise<Made>): Promise<Made> => {
    const wanted = JSON.stringify(input);
    const id = idsByInput.get(wanted) ?? generateUUID();
    idsByInput.set(wanted, id);
    const made = await make(id);
    idsByInput.delete(wanted);
    return made;
  };
}
