import { useEffect, useState } from 'react';
import type { SpacesBackend } from '../backend/spacesBackend';
import { useReadyBackend } from '../joining/useReadyBackend';
import { run } from './adminActions';

/**
 * Holds a list that the store does not. There is none until an answer has come, so that no screen
 * says "nobody is banned" for want of a line. Only the answer to the last question counts.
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
