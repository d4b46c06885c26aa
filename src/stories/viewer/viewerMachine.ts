import { MAX_STORY_VIDEO_MS } from '../storyPayload';

export const TEXT_STORY_MS = 5000;
export const PHOTO_STORY_MS = 6000;
/** How long a story is shown that could not be loaded. */
export const FAILED_STORY_MS = 3000;
const MIN_VIDEO_MS = 1000;

export type PauseReason = 'hold' | 'sheet' | 'reply' | 'background';

export interface StoryViewerState {
  /**
   * The story ids of each author, in the order in which they play. Every author has at least one.
   */
  groups: string[][];
  group: number;
  index: number;
  elapsedMs: number;
  /** Null while the story is loading. */
  durationMs: number | null;
  /** Why the viewer is paused. It continues when no reason is left. */
  pausedBy: PauseReason[];
  /** True once the viewer has closed, which is final. */
  closed: boolean;
}

export type StoryViewerAction =
  | { type: 'TICK'; dt: number }
  | { type: 'READY'; storyId: string; durationMs: number }
  | { type: 'PAUSE' | 'RESUME'; reason: PauseReason }
  | { type: 'REMOVE'; storyId: string }
  | { type: 'NEXT' | 'PREV' | 'NEXT_GROUP' | 'CLOSE' };

/** Skips authors without stories. */
export function initViewer(all: string[][], startGroup = 0, startIndex = 0): StoryViewerState {
  const hasStories = (ids: string[]) => ids.length > 0;
  const groups = all.filter(hasStories);
  const before = all.slice(0, Math.max(0, startGroup)).filter(hasStories).length;
  const group = clamp(before, 0, groups.length - 1);
  const index = clamp(startIndex, 0, (groups[group]?.length ?? 0) - 1);
  const closed = groups.length === 0;
  return { groups, group, index, elapsedMs: 0, durationMs: null, pausedBy: [], closed };
}

/** Returns the same object if nothing changes. */
export function viewerReducer(
  state: StoryViewerState,
  action: StoryViewerAction,
): StoryViewerState {
  if (state.closed) return state;
  const { group, index, durationMs, pausedBy } = state;
  switch (action.type) {
    case 'TICK': {
      if (isPaused(state) || durationMs === null || action.dt <= 0) return state;
      const elapsedMs = state.elapsedMs + action.dt;
      return elapsedMs < durationMs ? { ...state, elapsedMs } : advance(state);
    }
    case 'READY':
      if (action.storyId !== currentStoryId(state) || durationMs !== null) return state;
      return { ...state, durationMs: Math.max(1, action.durationMs) };
    case 'NEXT':
      return advance(state);
    case 'PREV':
      if (index > 0) return goTo(state, group, index - 1);
      if (group > 0) return goTo(state, group - 1, countOf(state, group - 1) - 1);
      return { ...state, elapsedMs: 0 };
    case 'NEXT_GROUP':
      return goTo(state, group + 1, 0);
    case 'PAUSE':
      if (pausedBy.includes(action.reason)) return state;
      return { ...state, pausedBy: [...pausedBy, action.reason] };
    case 'RESUME':
      if (!pausedBy.includes(action.reason)) return state;
      return { ...state, pausedBy: pausedBy.filter((reason) => reason !== action.reason) };
    case 'REMOVE':
      return remove(state, action.storyId);
    case 'CLOSE':
      return { ...state, closed: true };
  }
}

export const currentStoryId = ({
  closed,
  groups,
  group,
  index,
}: StoryViewerState): string | null => (closed ? null : (groups[group]?.[index] ?? null));

export const isPaused = ({ pausedBy }: StoryViewerState): boolean => pausedBy.length > 0;

/** Returns how full the progress bar of the current author's story `i` is, from 0 to 1. */
export function progressAt({ index, elapsedMs, durationMs }: StoryViewerState, i: number): number {
  if (i < index) return 1;
  return i > index || durationMs === null ? 0 : Math.min(1, elapsedMs / durationMs);
}

/** @param lengthMs 0 if the length is unknown. */
export const videoStoryMs = (lengthMs: number): number =>
  clamp(lengthMs || MAX_STORY_VIDEO_MS, MIN_VIDEO_MS, MAX_STORY_VIDEO_MS);

function advance(state: StoryViewerState): StoryViewerState {
  const next = goTo(state, state.group, state.index + 1);
  return next.closed ? { ...next, elapsedMs: state.durationMs ?? state.elapsedMs } : next;
}

/**
 * Moves to a story. After an author's last story comes the next author, and after the last author
 * the viewer closes.
 */
function goTo(state: StoryViewerState, group: number, index: number): StoryViewerState {
  if (group >= state.groups.length) return { ...state, closed: true };
  if (index >= countOf(state, group)) return goTo(state, group + 1, 0);
  return { ...state, group, index, elapsedMs: 0, durationMs: null };
}

function remove(state: StoryViewerState, storyId: string): StoryViewerState {
  if (!state.groups.some((ids) => ids.includes(storyId))) return state;
  const shownId = currentStoryId(state);
  if (shownId === storyId) {
    const next = goTo(state, state.group, state.index + 1);
    return next.closed ? next : remove(next, storyId);
  }
  const groups = state.groups
    .map((ids) => ids.filter((id) => id !== storyId))
    .filter((ids) => ids.length > 0);
  const group = groups.findIndex((ids) => ids.includes(shownId ?? ''));
  return { ...state, groups, group, index: groups[group]?.indexOf(shownId ?? '') ?? 0 };
}

const countOf = ({ groups }: StoryViewerState, group: number) => groups[group]?.length ?? 0;

const clamp = (value: number, min: number, max: number) => Math.max(min, Math.min(max, value));
