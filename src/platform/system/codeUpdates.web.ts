import { HttpError } from '@/platform/network/httpError';
import type { CodeUpdates } from './codeUpdates';

export const codeUpdates: CodeUpdates = {
  overTheAir: null,

  /** Scripts are named after their content: a page that names another one is another build. */
  async fetchNewer() {
    const response = await fetch('/', { cache: 'no-store', headers: { accept: 'text/html' } });
    if (!response.ok) throw new HttpError(response.status);
    const newest = new DOMParser().parseFromString(await response.text(), 'text/html');
    const running = scriptsOf(document);
    return scriptsOf(newest).some((script) => !running.includes(script));
  },

  reload: async () => location.reload(),
};

/** Only our own: hosts add some that change with every request. */
const scriptsOf = (page: Document) =>
  Array.from(page.querySelectorAll('script[src^="/_expo/"]'), (script) =>
    script.getAttribute('src'),
  );
