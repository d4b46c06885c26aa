import type { BrowserContextOptions, ElementHandle, Page } from 'playwright-core';
import { WIDE_BREAKPOINT } from '@/ui/useLayout';
import { visitor } from '../visitor.ts';
import type { Tourist } from './tour.ts';

const PRESSABLE = ['button', 'link', 'tab', 'menuitem', 'radio', 'article']
  .map((role) => `[role=${role}]`)
  .join();

export async function inBrowser(
  language: string,
  screen: BrowserContextOptions,
): Promise<Tourist & { page: Page }> {
  const { page } = await visitor('asha', {
    ...screen,
    locale: `${language}-IN`,
    reducedMotion: 'reduce',
    permissions: ['camera', 'microphone'],
  });

  async function find(selector: string, { source }: RegExp) {
    const found = await page.waitForFunction(findShown, { selector, source }).catch(async () => {
      throw new Error(`/${source}/ is not among:\n${await page.innerText('body')}`);
    });
    return found.asElement();
  }

  /**
   * Finds an element and uses it. Retries if it was replaced in between, like Playwright's
   * locators.
   */
  async function use(
    selector: string,
    name: RegExp,
    act: (found: ElementHandle<HTMLElement>) => Promise<void>,
  ): Promise<void> {
    const found = await find(selector, name);
    if (!found) return;
    await act(found).catch((error) => {
      if (!/not attached/.test(error.message)) throw error;
      return use(selector, name, act);
    });
  }

  return {
    page,
    language,
    isWide: (screen.viewport?.width ?? 0) >= WIDE_BREAKPOINT,
    async goesTo(address) {
      // Go to another screen first, so that opening the same address again starts with a fresh
      // screen.
      await page.evaluate(follow, '/splash');
      await page.waitForFunction(() => !document.querySelector('[role=dialog], [role=heading]'));
      await page.evaluate(follow, `/${address}`);
    },
    sees: async (words) => void (await find('*', words)),
    presses: (name) => use(PRESSABLE, name, (found) => found.click()),
    holds: (name) => use(PRESSABLE, name, (found) => found.click({ button: 'right' })),
    fillsIn: (name, text) => use('input, textarea', name, (found) => found.fill(text)),
  };
}

/** Opens an address without reloading the page, like the browser's "Back" and "Forward". */
function follow(path: string) {
  history.pushState(null, '', path);
  dispatchEvent(new PopStateEvent('popstate'));
}

/** Finds the last visible element that matches, because later elements are on top. */
function findShown({ selector, source }: { selector: string; source: string }) {
  const pattern = new RegExp(source, 'i');
  const top = [...document.querySelectorAll('[aria-modal=true]')].at(-1) ?? document.body;
  return [...top.querySelectorAll<HTMLElement>(selector)].findLast((element) => {
    if (element.closest('[aria-hidden=true], [inert], [aria-disabled=true]')) return false;
    if (!element.checkVisibility({ visibilityProperty: true })) return false;
    const label = element.getAttribute('aria-label');
    // biome-ignore lint/performance/useDomNodeTextContent: It would join what stands apart.
    if (selector !== '*') return pattern.test(label ?? element.innerText);
    return (
      pattern.test(label ?? '') || (element.dir === 'auto' && pattern.test(element.textContent))
    );
  });
}

/** Waits until fonts are loaded and animations have ended, except endless or very long ones. */
export const comesToRest = (page: Page) =>
  page.waitForFunction(
    () =>
      document.fonts.status === 'loaded' &&
      // A sheet gets its role when its opening animation has ended.
      [...document.querySelectorAll('[aria-modal]')].at(-1)?.role !== null &&
      document.getAnimations().every(({ effect, playState }) => {
        const endsMs = Number(effect?.getComputedTiming().endTime);
        return playState !== 'running' || endsMs > 2000;
      }),
  );
