/*
 * Checks the rules of playback without rendering anything. Most cases feed a list of actions
 * through `viewerReducer`, starting from a shared state, and compare the current story and its
 * progress. The rest cover video lengths, the order in which authors play, and what a finished
 * touch means. Since the reducer returns new states instead of changing old ones, the cases can
 * share `playing`.
 */
import { expect, test } from 'vitest';
import type { StoryRecord } from '../storyRecord';
import { myStories, storyGroups } from '../tray/trayRules';
import {
  currentStoryId,
  initViewer,
  progressAt,
  type StoryViewerAction,
  videoStoryMs,
  viewerReducer,
} from './viewerMachine';
import { moveFor, startOfPlay } from './viewerRules';

/**
 * Every story lasts 60 ms here, so `tick(30)` is half a story and `tick(15)` a quarter.
 */
const ready = (storyId: string): StoryViewerAction => ({ type: 'READY', storyId, durationMs: 60 });
const tick = (dt: number): StoryViewerAction => ({ type: 'TICK', dt });
const remove = (storyId: string): StoryViewerAction => ({ type: 'REMOVE', storyId });
const hold = { type: 'PAUSE', reason: 'hold' } as const;
const letGo = { type: 'RESUME', reason: 'hold' } as const;
const [next, prev] = [{ type: 'NEXT' }, { type: 'PREV' }] as const;

/** Halfway through the first story of the second author. */
const playing = [ready('b1'), tick(30)].reduce(
  viewerReducer,
  initViewer([[], ['a1'], [], ['b1', 'b2'], ['c1']], 2),
);

// The start state is `b1` at 30 of 60 ms, because empty authors are dropped and the start group is
// adjusted. A late `READY` for `b1` leaves `b2` loading, so its tick does not count. A second
// `hold` is not stored twice, so one release is enough: 30 + 15 gives 0.75. When the last
// remaining story is removed, the viewer closes with its progress still at 0.5 and does not go
// back to `a1`.
test.each<[string, StoryViewerAction[], string | null, number]>([
  ['time runs out', [tick(30), tick(30)], 'b2', 0],
  ['a late report', [next, ready('b1'), tick(30)], 'b2', 0],
  ['one of two pauses ends', [hold, { ...hold, reason: 'sheet' }, letGo, tick(15)], 'b1', 0.5],
  ['the last pause ends', [hold, hold, letGo, tick(15)], 'b1', 0.75],
  ['a tap during a pause', [hold, next, ready('b2'), tick(30)], 'b2', 0],
  ['back to the author before', [next, next, prev], 'b2', 0],
  ['back from the very first', [prev, ready('a1'), tick(50), prev, tick(15)], 'a1', 0.25],
  ['a swipe', [{ type: 'NEXT_GROUP' }], 'c1', 0],
  ['the end is for good', [next, next, next, prev], null, 0],
  ['an earlier author goes', [remove('a1')], 'b1', 0.5],
  ['an earlier story goes', [next, ready('b2'), tick(15), remove('b1')], 'b2', 0.25],
  ['the story goes', [remove('b1'), prev], 'a1', 0],
  ['its author goes', [remove('b2'), remove('b1')], 'c1', 0],
  ['all that is left goes', [remove('c1'), remove('b2'), remove('b1')], null, 0.5],
])('%s', (_, actions, storyId, progress) => {
  // Progress is read for the index that is current after the actions, not for `b1`.
  const state = actions.reduce(viewerReducer, playing);
  expect([currentStoryId(state), progressAt(state, state.index)]).toEqual([storyId, progress]);
});

// `toBe` compares identity, so an equal copy would fail. Covered are a second `READY`, a resume
// without a pause, an unknown story and a tick without time.
test('actions that change nothing return the same state, so nothing is rendered again', () => {
  for (const action of [ready('b1'), letGo, remove('x'), tick(0)])
    expect(viewerReducer(playing, action)).toBe(playing);
});

test('a video is shown for 1 to 30 seconds', () => {
  // A length of 0 means unknown and gets the maximum, whereas 500 is raised to the minimum.
  expect([500, 45_000, 0, 7000].map(videoStoryMs)).toEqual([1000, 30_000, 30_000, 7000]);
});

test('unseen authors come first, sorted by newest story, and muted authors play only among themselves', () => {
  const stories = ['old1', 'old2', 'new1', 'seen1', 'muted1', 'own1'].map(
    (id, minute) =>
      ({
        id,
        authorId: id.slice(0, -1),
        isOwn: id === 'own1',
        createdAt: `2026-03-01T12:0${minute}:00Z`,
      }) as StoryRecord,
  );
  // Keyed by story id. `old` has one seen and one unseen story and therefore still counts as
  // unseen.
  const seen = { old1: 'x', seen1: 'x' };
  // `myStories` gets the oldest story first, because it runs before `reverse()` turns the same
  // array around. `storyGroups` then gets the newest first.
  const tray = {
    mine: myStories(stories),
    groups: storyGroups(stories.reverse(), seen, ['muted']),
  };
  const play = (userId: string) => startOfPlay(tray, userId, seen);

  expect(tray.groups.map(({ userId }) => userId)).toEqual(['new', 'old', 'seen', 'muted']);
  // Starting at `old` keeps `new` in front, so going back is possible, and leaves out `muted`.
  expect(play('old').groups).toEqual([['new1'], ['old1', 'old2'], ['seen1']]);
  // `old1` has been seen, so play begins at the author's second story.
  expect(currentStoryId(play('old'))).toBe('old2');
  expect([play('muted').groups, play('own').groups]).toEqual([[['muted1']], [['own1']]]);
  expect(play('nobody').closed).toBe(true);
});

// Each row changes only what matters from a still tap in the middle. The first two rows mark the
// border between back and next at a third of the width, and a tap may drift by 11. A held touch no
// longer counts as a tap or a sideways swipe, but a long pull down still closes. A pull of 50
// closes only because it is fast.
test.each([
  [{ startShare: 0.33 }, 'PREV'],
  [{ startShare: 0.34, dx: 11 }, 'NEXT'],
  [{ wasHeld: true }, null],
  [{ dx: -100 }, 'NEXT_GROUP'],
  [{ dx: -100, wasHeld: true }, null],
  [{ dx: 100 }, null],
  [{ dy: 130, wasHeld: true }, 'CLOSE'],
  [{ dy: 50, vy: 1.3 }, 'CLOSE'],
  [{ dy: 100, vy: 0.2 }, null],
])('a touch that ends with %o means %s', (touch, move) => {
  expect(moveFor({ startShare: 0.5, dx: 0, dy: 0, vy: 0, wasHeld: false, ...touch })).toBe(move);
});
