import { HttpError } from '@/platform/network/httpError';
import { inTime } from '@/platform/network/inTime';
import type { CodeUpdates } from './codeUpdates';

/** Without a timeout, a lost response would block all later checks. */
const ANSWER_LIMIT_MS = 30_000;

export const codeUpdates: CodeUpdates = {
  overTheAir: null,

  /**
   * Script names contain a hash of their content, so a page with other script names is a newer
   * build.
   */
  async fetchNewer() {
    const newest = new DOMParser().parseFromString(await fetchPage(), 'text/html');
    const running = scriptsOf(document);
    return scriptsOf(newest).some((script) => !running.includes(script));
  },

  reload: async () => location.reload(),
};

const fetchPage = (): Promise<string> =>
  inTime(ANSWER_LIMIT_MS, null, async (signal) => {
    const headers = { accept: 'text/html' };
    const response = await fetch('/', { cache: 'no-store', headers, signal });
    if (!response.ok) throw new HttpError(response.status);
    return response.text();
  });

/** Only Halu's own scripts, because hosts may add some that change with every request. */
const scriptsOf = (page: Document) =>
  Array.from(page.querySelectorAll('script[src^="/_expo/"]'), (script) =>
    script.getAttribute('src'),
  );
