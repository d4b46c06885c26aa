/*
 * Turns the typed text into a list of people, either from the repository after a pause in typing
 * or, in demo mode, from built-in contacts. Both paths share the same minimum length and return
 * the same shape.
 */
import { friendlyError } from '@/core/backend';
import { textMatcher } from '@/core/foldText';
import type { UserSummary } from '@/core/storage/conversationRecord';
import { conversationRepository, MIN_SEARCH_LENGTH } from '@/messages/list/conversationRepository';
import { DEMO_CONTACTS } from '@/messages/list/demoContent';
import { useFound } from '@/ui/useLoaded';

const TYPING_PAUSE_MS = 300;
/**
 * One shared array, so that the list keeps its identity from render to render while there are no
 * results.
 */
const NOBODY: UserSummary[] = [];

/** Finds people by name or username. Earlier results stay until new ones arrive. */
export function usePeopleSearch(query: string, isDemo: boolean) {
  const trimmed = query.trim();
  // Text that is too short becomes empty, which counts as no search. The length is measured after
  // trimming, so spaces do not help to reach it.
  const wanted = trimmed.length >= MIN_SEARCH_LENGTH ? trimmed : '';
  const { found, isSearching } = useFound(
    wanted !== '' && !isDemo ? wanted : null,
    (name) => conversationRepository.searchUsers(name),
    TYPING_PAUSE_MS,
  );
  return {
    isSearch: wanted !== '',
    people: isDemo ? demoPeople(wanted) : (found?.value ?? NOBODY),
    failure: found?.error ? friendlyError(found.error) : undefined,
    searching: isSearching,
  };
}

function demoPeople(query: string): UserSummary[] {
  const isWanted = textMatcher(query);
  return DEMO_CONTACTS.filter(({ displayName, username }) =>
    isWanted(`${displayName} ${username}`),
  );
}
