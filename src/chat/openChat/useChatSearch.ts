import { useEffect, useEffectEvent, useState } from 'react';
import { stepResult } from '@/messages/search/searchRules';
import { useMessageSearch } from './useMessageSearch';

/**
 * A search in one conversation. Jumps to the newest match first, then to the ones that the person
 * steps to.
 */
export function useChatSearch(conversationId: string, onJump: (messageId: string) => void) {
  const [query, setQuery] = useState('');
  const { results, searching } = useMessageSearch(query, conversationId);
  const [step, setStep] = useState({ results, index: -1 });

  // New results start at the newest match.
  const index = step.results === results ? step.index : Math.min(0, results.length - 1);
  const current = results[index];
  function go(direction: 'older' | 'newer') {
    const next = stepResult(index, results.length, direction);
    setStep({ results, index: next });
    // With a single match, the id stays the same and the effect below doesn't run, so jump here.
    if (next === index && current) onJump(current.id);
  }

  const jump = useEffectEvent(onJump);
  const currentId = current?.id;
  useEffect(() => {
    if (currentId) jump(currentId);
  }, [currentId]);

  return {
    query,
    setQuery,
    results,
    searching,
    index,
    current,
    older: () => go('older'),
    newer: () => go('newer'),
    matchIds: new Set(results.map(({ id }) => id)),
  };
}
