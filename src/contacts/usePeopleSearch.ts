import { useEffect, useState } from 'react';
import { friendlyError } from '@/core/backend';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';

interface Found {
  query: string;
  people: UserSummary[];
  /** Why nobody could be looked for. */
  failure?: string;
}

export const MIN_SEARCH_LENGTH = 2;
const TYPING_PAUSE_MS = 300;
const NOBODY: Found = { query: '', people: [] };

/** Finds people by name or username. Who was found before stays until there is a new answer. */
export function usePeopleSearch(query: string, isDemo: boolean) {
  const [found, setFound] = useState(NOBODY);
  const trimmed = query.trim();
  const wanted = trimmed.length >= MIN_SEARCH_LENGTH ? trimmed : '';
  const asksBackend = wanted !== '' && !isDemo;

  useEffect(() => {
    if (!asksBackend) {
      setFound(NOBODY);
      return;
    }
    let isLatest = true;
    const pause = setTimeout(async () => {
      const answer = await conversationRepository.searchUsers(wanted).then(
        (people) => ({ people }),
        (error) => ({ people: [], failure: friendlyError(error) }),
      );
      if (isLatest) setFound({ query: wanted, ...answer });
    }, TYPING_PAUSE_MS);
    return () => {
      isLatest = false;
      clearTimeout(pause);
    };
  }, [wanted, asksBackend]);

  return {
    isSearch: wanted !== '',
    people: isDemo ? demoPeople(wanted) : found.people,
    failure: found.failure,
    searching: asksBackend && wanted !== found.query,
  };
}

const demoPeople = (wanted: string) =>
  DEMO_CONTACTS.filter(({ displayName, username }) =>
    `${displayName} ${username}`.toLowerCase().includes(wanted.toLowerCase()),
  );
