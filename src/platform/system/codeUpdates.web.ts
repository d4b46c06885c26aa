import { HttpError } from '@/platform/network/httpError';
import type { CodeUpdates } from './codeUpdates';

export const codeUpdates: CodeUpdates = {
  overTheAir: null,

  /**
   * Script names contain a hash of their content, so a page with other script names is a newer
   * build.
   */
  async fetchNewer() {
    const response = await fetch('/', { cache: 'no-store', headers: { accept: 'text/html' } });
    if (!response.ok) throw new HttpError(response.status);
    const newest = new DOMParser().parseFromString(await response.text(), 'text/html');
    const running = scriptsOf(document);
    return scriptsOf(newest).some((script) => !running.includes(script));
  },

  reload: async () => location.reload(),
};

/** Only Halu's own scripts, because hosts may add some that change with every request. */
const scriptsOf = (page: Document) =>
  Array.from(page.querySelectorAll('script[src^="/_expo/"]'), (script) =>
    script.getAttribute('src'),
  );
