import { useEffect, useState } from 'react';
import type { SpacesBackend } from '../backend/spacesBackend';
import { useReadyBackend } from '../joining/useReadyBackend';
import { run } from './adminActions';

/**
 * Loads a list that is not in the store. It is undefined until the first response, so that no
 * screen shows "nobody is banned" while offline. Only the response to the latest request is used.
 */
export function useLoadedList<
  Name extends 'listInvites' | 'listBans' | 'listAuditLog' | 'listGuardianRules',
>(name: Name, spaceId: string) {
  type List = Awaited<ReturnType<SpacesBackend[Name]>>[number][];
  const backend = useReadyBackend();
  const [list, setList] = useState<List>();
  const [question, setQuestion] = useState({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: A new question asks again.
  useEffect(() => {
    if (!backend) return;
    let isLatest = true;
    void run<List>(() => backend[name](spaceId)).then(
      (loaded) => loaded && isLatest && setList(loaded),
    );
    return () => {
      isLatest = false;
    };
  }, [backend, name, spaceId, question]);

  return [list, () => setQuestion({})] as const;
}
