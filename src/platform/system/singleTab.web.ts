import type * as phone from './singleTab';

/** Until then it may only be the end of the page that was reloaded. */
const WAIT_NOTICE_MS = 300;

const otherTabs = new BroadcastChannel('halu-tabs');
// A page that is loaded anew has let go of everything, and queues behind the one that asked.
otherTabs.onmessage = () => window.location.reload();

export const becomeOnlyTab: typeof phone.becomeOnlyTab = (onWait) =>
  new Promise((resolve) => {
    const notice = setTimeout(onWait, WAIT_NOTICE_MS);
    void navigator.locks.request('halu', () => {
      clearTimeout(notice);
      resolve();
      return new Promise(() => {}); // Held until the tab is closed.
    });
  });

export const sendOthersAway: typeof phone.sendOthersAway = () => otherTabs.postMessage(null);
