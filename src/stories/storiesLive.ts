import { userChannel } from '@/core/userChannel';
import { onForegroundChange } from '@/platform/system/appState';
import { useStoriesStore } from './storiesStore';

/** Waits before a reload, because stories often arrive several at once. */
const RELOAD_DELAY_MS = 600;
const SWEEP_INTERVAL_MS = 60_000;

const holders = new Set<object>();
let stopListening = () => {};

/** Keeps the stories up to date until every caller has called the returned function. */
export function startStoriesLive(): () => void {
  const holder = {};
  if (holders.size === 0) stopListening = listen();
  holders.add(holder);
  return () => {
    if (holders.delete(holder) && holders.size === 0) stopListening();
  };
}

function listen(): () => void {
  const { reload, removeLocal, countView, dropExpired } = useStoriesStore.getState();
  let nextLoad: ReturnType<typeof setTimeout> | undefined;
  const reloadSoon = () => {
    clearTimeout(nextLoad);
    nextLoad = setTimeout(reload, RELOAD_DELAY_MS);
  };
  const sweep = setInterval(dropExpired, SWEEP_INTERVAL_MS);
  const endings = [
    userChannel.on('story.new', reloadSoon),
    userChannel.on('story.deleted', ({ story_id }) => removeLocal(String(story_id))),
    userChannel.on('story.viewed', ({ story_id }) => countView(String(story_id))),
    // Events sent while offline are not repeated.
    userChannel.onJoin(reloadSoon),
    // Timers are paused in the background.
    onForegroundChange((inForeground) => inForeground && dropExpired()),
  ];
  return () => {
    clearTimeout(nextLoad);
    clearInterval(sweep);
    for (const end of endings) end();
  };
}
