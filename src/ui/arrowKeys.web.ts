/*
 * Moves the focus between the rows of a list with one key handler on the list, which finds the
 * current row from the event's target.
 */
import type { KeyboardEvent } from 'react';
import type { ViewProps } from 'react-native';
import type * as phone from './arrowKeys';

/** The down key on the last row, and Escape on any row, call `onLeave`. */
export const arrowKeys: typeof phone.arrowKeys = (rows, onLeave) => {
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, currentTarget } = event;
    const current = (event.target as HTMLElement).closest<HTMLElement>(rows);
    if (!current || !['ArrowUp', 'ArrowDown', 'Escape'].includes(key)) return;
    event.preventDefault();
    // Sorted by position on screen, which may differ from the document order, as in a reversed
    // list.
    const all = [...currentTarget.querySelectorAll<HTMLElement>(rows)].sort(
      (first, second) => topOf(first) - topOf(second),
    );
    // Up on the first row looks up index -1, finds nothing and leaves the focus there.
    const next = all[all.indexOf(current) + (key === 'ArrowUp' ? -1 : 1)];
    if (key === 'Escape' || (!next && key === 'ArrowDown')) onLeave?.();
    else next?.focus();
  };
  return { onKeyDown } as unknown as ViewProps;
};

const topOf = (element: HTMLElement) => element.getBoundingClientRect().top;
