import type { StoryRecord } from '../storyRecord';
import { firstUnseenIndex, type SeenMarks, type StoryGroup } from '../tray/trayRules';
import { initViewer, type StoryViewerState } from './viewerMachine';

/** A touch that lasts this long pauses the story. */
export const HOLD_MS = 200;

export type Move = 'NEXT' | 'PREV' | 'NEXT_GROUP' | 'CLOSE';

/** The person's own stories play alone, and muted authors only among themselves. */
export function startOfPlay(
  { mine, groups }: { mine: StoryRecord[]; groups: StoryGroup[] },
  startUserId: string,
  seen: SeenMarks,
): StoryViewerState {
  if (mine[0]?.authorId === startUserId) return initViewer([idsOf(mine)]);
  const first = groups.find(({ userId }) => userId === startUserId);
  if (!first) return initViewer([]);
  const played = groups.filter(({ muted }) => muted === first.muted);
  return initViewer(
    played.map(({ stories }) => idsOf(stories)),
    played.indexOf(first),
    firstUnseenIndex(first.stories, seen),
  );
}

const idsOf = (stories: StoryRecord[]) => stories.map(({ id }) => id);

/** A touch of the story at the moment when it ends. */
export interface Release {
  /** Where the touch started, as a share of the story's width. */
  startShare: number;
  dx: number;
  dy: number;
  /** Speed downwards, in points per millisecond. */
  vy: number;
  wasHeld: boolean;
}

export function moveFor({ startShare, dx, dy, vy, wasHeld }: Release): Move | null {
  if (dy > 120 || (vy > 1.2 && dy > 40)) return 'CLOSE';
  if (wasHeld) return null;
  if (dx < -80 && Math.abs(dy) < 60) return 'NEXT_GROUP';
  if (Math.abs(dx) >= 12 || Math.abs(dy) >= 12) return null;
  return startShare < 1 / 3 ? 'PREV' : 'NEXT';
}
