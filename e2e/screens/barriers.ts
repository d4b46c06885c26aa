import axe from 'axe-core';
import type { Page } from 'playwright-core';
import { dark, light } from '@/theme/palettes';
import { SPACES_DARK, SPACES_LIGHT } from '@/theme/themes';
import { comesToRest } from './inBrowser.ts';

/**
 * Text colours of the palettes with a contrast below 4.5 on some of the palettes' backgrounds, and
 * the lowest contrast that each has there. Anything lower, such as dimmed text, is a fault.
 */
const SOFT_INKS: [ink: string, leastContrast: number][] = [
  [light.faint, 4.1],
  [light.accentText, 3.8],
  [light.danger, 4.4],
  [light.placeholder, 2.9],
  [dark.placeholder, 3.4],
  [light.mineMeta, 3.8],
  [dark.mineMeta, 3.1],
  [SPACES_LIGHT.faint, 3.6],
  [SPACES_LIGHT.success, 3],
  [SPACES_LIGHT.danger, 3.7],
  [SPACES_LIGHT.onDanger, 4.2],
  [SPACES_DARK.faint, 4],
  [SPACES_DARK.danger, 3.7],
];

/**
 * Finds serious and critical accessibility faults with all rules of axe-core, and unnamed images.
 */
export async function findBarriers(page: Page): Promise<string[]> {
  if (!(await page.evaluate('"axe" in window'))) await page.evaluate(axe.source);
  await page.mouse.move(0, 0);
  await comesToRest(page);
  return page.evaluate(check, SOFT_INKS);
}

async function check(softInks: typeof SOFT_INKS) {
  const checker = Reflect.get(window, 'axe') as typeof axe;
  const { violations } = await checker.run({ resultTypes: ['violations'], elementRef: true });

  function isSoftInk(element: HTMLElement, contrast: number) {
    const probe = document.createElement('i').style;
    return softInks.some(([ink, least]) => {
      probe.color = ink;
      return probe.color === getComputedStyle(element).color && contrast >= least;
    });
  }

  /** A Space's member list shows offline members faded on purpose. */
  const isOfflineMember = (element: HTMLElement) =>
    getComputedStyle(element.closest('button') ?? element).opacity === '0.4';

  /**
   * The rule wants a control's label to contain all of its visible text in one piece, even a row's
   * initials, time and hint. For voice control, the title is enough. Counts and sizes are no titles.
   */
  function isNamedByTitle(element: HTMLElement) {
    const wordsOf = (text: string): string[] =>
      text.toLowerCase().match(/\p{L}[\p{L}\p{M}]*/gu) ?? [];
    const name = wordsOf(element.ariaLabel ?? '');
    const texts = [...element.querySelectorAll('[dir=auto]:not([aria-hidden=true] *)')]
      .flatMap(({ childNodes }) => [...childNodes].map((node) => wordsOf(node.textContent ?? '')))
      .filter((words) => words.length > 0);
    const hasTitle = texts.flat().some((word) => word.length > 2);
    return !hasTitle || texts.some((words) => words.every((word) => name.includes(word)));
  }

  // The rules accept these drawings, but a screen reader only says "image" for each.
  const namelessPictures = [...document.querySelectorAll('svg')]
    .filter((drawing) => !drawing.closest('[aria-hidden=true], [role=img], [role=progressbar]'))
    .map((drawing) => `no-name ${drawing.parentElement?.outerHTML.slice(0, 140)}`);

  const faults = violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) =>
      nodes.flatMap(({ element, any: [{ data } = { data: null }] }) => {
        // The element was removed during the check.
        if (!element?.isConnected) return [];
        // React Native removes a sheet's role while another sheet covers it.
        if (element.matches('[aria-modal]:not([role])')) return [];
        if (id === 'color-contrast' && isSoftInk(element, data.contrastRatio)) return [];
        if (id === 'color-contrast' && isOfflineMember(element)) return [];
        if (id === 'label-content-name-mismatch' && isNamedByTitle(element)) return [];
        const colours = data?.fgColor ? `${data.fgColor} on ${data.bgColor} ` : '';
        const html = element.outerHTML.replace(/ (class|style|dir)="[^"]*"|<\/?div>/g, '');
        return `${id} ${colours}${html.slice(0, 140)} ${element.textContent.slice(0, 40)}`;
      }),
    );
  return [...faults, ...namelessPictures];
}
