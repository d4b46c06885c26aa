import type * as phone from './singleTab';

/**
 * How long to wait before reporting another tab. Until then, it may only be this tab's previous
 * page, which is still closing after a reload.
 */
const WAIT_NOTICE_MS = 300;

const otherTabs = new BroadcastChannel('halu-tabs');
// Reloading releases the lock. The new page then queues behind the tab that sent the message.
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
