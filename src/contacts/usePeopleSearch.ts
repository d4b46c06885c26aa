import { useEffect, useState } from 'react';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';

interface Found {
  query: string;
  people: UserSummary[];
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
      // Whoever cannot be asked for is not found.
      const people = await conversationRepository.searchUsers(wanted).catch(() => []);
      if (isLatest) setFound({ query: wanted, people });
    }, TYPING_PAUSE_MS);
    return () => {
      isLatest = false;
      clearTimeout(pause);
    };
  }, [wanted, asksBackend]);

  return {
    isSearch: wanted !== '',
    people: isDemo ? demoPeople(wanted) : found.people,
    searching: asksBackend && wanted !== found.query,
  };
}

const demoPeople = (wanted: string) =>
  DEMO_CONTACTS.filter(({ displayName, username }) =>
    `${displayName} ${username}`.toLowerCase().includes(wanted.toLowerCase()),
  );
