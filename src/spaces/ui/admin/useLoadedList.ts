import { useEffect, useState } from 'react';
import type { SpacesBackend } from '../../backend/spacesBackend';
import { useReadyBackend } from '../joining/useReadyBackend';

/** Holds a list that the store does not. Only the answer to the last question counts. */
export function useLoadedList<
  Name extends 'listInvites' | 'listBans' | 'listAuditLog' | 'listGuardianRules',
>(name: Name, spaceId: string) {
  type List = Awaited<ReturnType<SpacesBackend[Name]>>[number][];
  const backend = useReadyBackend();
  const [list, setList] = useState<List>([]);
  const [question, setQuestion] = useState({});

  // biome-ignore lint/correctness/useExhaustiveDependencies: A new question asks again.
  useEffect(() => {
    let isLatest = true;
    const answer: Promise<List> | undefined = backend?.[name](spaceId);
    // After a failure the list stays as it was.
    answer?.then(
      (loaded) => isLatest && setList(loaded),
      () => {},
    );
    return () => {
      isLatest = false;
    };
  }, [backend, name, spaceId, question]);

  return [list, () => setQuestion({})] as const;
}
