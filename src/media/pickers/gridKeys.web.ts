import type { FocusEvent, KeyboardEvent } from 'react';
import type { ViewProps } from 'react-native';
import type * as phone from './gridKeys';

const CELL = '[role=button]';
const MOVES: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** The tab key stops once at the grid, and the arrow keys walk in it. */
export const gridKeys: typeof phone.gridKeys = () => {
  const onFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    if (target === currentTarget) cellsIn(currentTarget)[0]?.focus();
    // Otherwise the way back out would end here.
    currentTarget.tabIndex = -1;
  };
  const onBlur = ({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) => {
    if (!currentTarget.contains(relatedTarget)) currentTarget.tabIndex = 0;
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const move = MOVES[event.key];
    const from = (event.target as HTMLElement).closest<HTMLElement>(CELL);
    if (!move || !from) return;
    event.preventDefault();
    nextCell(cellsIn(event.currentTarget), from, ...move)?.focus();
  };
  return { tabIndex: 0, onFocus, onBlur, onKeyDown } as unknown as ViewProps;
};

export const cellKeys: typeof phone.cellKeys = { tabIndex: -1 };

/** As they are read. Lists keep rows that they do not need far outside. */
function cellsIn(grid: HTMLElement): HTMLElement[] {
  const { top, bottom } = grid.getBoundingClientRect();
  const reach = bottom - top;
  return [...grid.querySelectorAll<HTMLElement>(CELL)]
    .filter((cell) => middleOf(cell).y > top - reach)
    .sort((a, b) => rowsBetween(a, b) || middleOf(a).x - middleOf(b).x);
}

function nextCell(cells: HTMLElement[], from: HTMLElement, right: number, down: number) {
  if (right) return cells[cells.indexOf(from) + right];
  const { x, y } = middleOf(from);
  const beyond = cells.filter((cell) => rowsBetween(cell, from) * down > 0);
  const distance = (cell: HTMLElement) =>
    10 * Math.abs(middleOf(cell).y - y) + Math.abs(middleOf(cell).x - x);
  return beyond.sort((a, b) => distance(a) - distance(b))[0];
}

/** 0 for two cells of one row. */
function rowsBetween(a: HTMLElement, b: HTMLElement): number {
  const distance = middleOf(a).y - middleOf(b).y;
  return Math.abs(distance) < a.offsetHeight / 2 ? 0 : distance;
}

function middleOf(cell: HTMLElement) {
  const { left, top, width, height } = cell.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
