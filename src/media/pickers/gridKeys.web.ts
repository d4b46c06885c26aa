import type { FocusEvent, KeyboardEvent } from 'react';
import type { ViewProps } from 'react-native';
import { isComposing } from '@/ui/isComposing';
import type * as phone from './gridKeys';

const CELL = '[role=button], [role=tab]';
const STOP = 'input, [tabindex="0"]';
const MOVES: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** The Tab key stops only once at a grid, and the arrow keys move inside it. */
export const gridKeys: typeof phone.gridKeys = () => {
  const onFocus = ({ target, currentTarget }: FocusEvent<HTMLElement>) => {
    if (target === currentTarget) firstCell(currentTarget)?.focus();
    // Otherwise Shift+Tab would stop here again.
    currentTarget.tabIndex = -1;
  };
  const onBlur = ({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) => {
    if (!currentTarget.contains(relatedTarget)) currentTarget.tabIndex = 0;
  };
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const [right = 0, down = 0] = MOVES[event.key] ?? [];
    const from = (event.target as HTMLElement).closest<HTMLElement>(CELL);
    if (!from || (!right && !down)) return;
    const cells = cellsIn(event.currentTarget);
    const next = down ? nearest(cells, from, down) : cells[cells.indexOf(from) + right];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
  return { tabIndex: 0, onFocus, onBlur, onKeyDown } as unknown as ViewProps;
};

export const cellKeys: typeof phone.cellKeys = { tabIndex: -1 };

/**
 * The up and down keys move from one grid or field to the next, and Enter moves from a search to
 * its results.
 */
export const panelKeys: typeof phone.panelKeys = () => {
  const leave = (event: KeyboardEvent<HTMLElement>, down = MOVES[event.key]?.[1]) => {
    if (!down || event.defaultPrevented) return;
    event.preventDefault();
    const stops = [...event.currentTarget.querySelectorAll<HTMLElement>(STOP)];
    nearest(stops, event.target as HTMLElement, down)?.focus();
  };
  // Handled before the fields, because they don't pass these keys on.
  const onKeyDownCapture = (event: KeyboardEvent<HTMLElement>) => {
    if (event.target instanceof HTMLInputElement && !isComposing(event.nativeEvent))
      leave(event, event.key === 'Enter' ? 1 : undefined);
  };
  return { onKeyDown: leave, onKeyDownCapture } as unknown as ViewProps;
};

const firstCell = (grid: HTMLElement) =>
  grid.querySelector<HTMLElement>('[aria-selected=true], [aria-pressed=true]') ?? cellsIn(grid)[0];

/** The cells in reading order. Lists keep unused rows far outside, which are skipped. */
function cellsIn(grid: HTMLElement): HTMLElement[] {
  const { top, height } = grid.getBoundingClientRect();
  return [...grid.querySelectorAll<HTMLElement>(CELL)]
    .filter((cell) => middleOf(cell).y > top - height)
    .sort((a, b) => rowsBetween(a, b) || middleOf(a).x - middleOf(b).x);
}

/** The nearest element above or below. */
function nearest(elements: HTMLElement[], from: HTMLElement, down: number) {
  const { x, y } = middleOf(from);
  const distance = (element: HTMLElement) =>
    10 * Math.abs(middleOf(element).y - y) + Math.abs(middleOf(element).x - x);
  return elements
    .filter((element) => rowsBetween(element, from) * down > 0)
    .sort((a, b) => distance(a) - distance(b))[0];
}

/** The vertical distance of two elements, or 0 if they are in the same row. */
function rowsBetween(a: HTMLElement, b: HTMLElement): number {
  const distance = middleOf(a).y - middleOf(b).y;
  return Math.abs(distance) < b.offsetHeight / 2 ? 0 : distance;
}

function middleOf(element: HTMLElement) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}
