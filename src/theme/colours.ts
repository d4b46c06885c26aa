/** Colours are "#rrggbb" or "#rgb". Transparent colours are the text that `rgba` returns. */

export function rgba(colour: string, alpha: number): string {
  return `rgba(${channels(colour).join(',')},${alpha})`;
}

/** Mixes two colours. `t` is the share of `b`, from 0 to 1. */
export function mix(a: string, b: string, t: number): string {
  const end = channels(b);
  const mixed = channels(a).map((from, i) => {
    const value = Math.round(from + ((end[i] ?? 0) - from) * t);
    return Math.min(255, Math.max(0, value)).toString(16).padStart(2, '0');
  });
  return `#${mixed.join('')}`;
}

/** Contrast ratio of WCAG 2, from 1 to 21. */
export function contrast(a: string, b: string): number {
  const [dark, light] = [luminance(a), luminance(b)].sort((x, y) => x - y) as [number, number];
  return (light + 0.05) / (dark + 0.05);
}

/** Returns the ink that has more contrast on `colour`, as the colour of text on it. */
export function inkOn(colour: string, darkInk = '#14070F', lightInk = '#FFFFFF'): string {
  return contrast(colour, lightInk) <= contrast(colour, darkInk) ? darkInk : lightInk;
}

/** Makes `colour` darker or lighter, as far as small text on `ground` needs it to be readable. */
export function readableOn(ground: string, colour: string): string {
  const end = inkOn(ground, '#000000');
  let ink = colour;
  for (let step = 1; step <= 20 && contrast(ink, ground) < 4.5; step++)
    ink = mix(colour, end, step / 20);
  return ink;
}

function luminance(colour: string): number {
  const [red, green, blue] = channels(colour).map((value) => {
    const share = value / 255;
    return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

/** Returns red, green and blue from 0 to 255. An invalid colour is read as black. */
function channels(colour: string): [number, number, number] {
  let digits = colour.replace('#', '').trim();
  if (digits.length === 3) digits = digits.replace(/./g, '$&$&');
  const value = Number.parseInt(/^[\da-f]{1,6}/i.exec(digits)?.[0] ?? '0', 16);
  return [(value >> 16) & 255, (value >> 8) & 255, value & 255];
}
