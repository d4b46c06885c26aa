import { mix } from '@/theme/colours';

/** Mixes in white for a positive amount, black for a negative one. */
export function shade(colour: string, amount: number): string {
  return mix(colour, amount < 0 ? '#000000' : '#ffffff', Math.abs(amount));
}

/** Shifts the hue, and keeps saturation and lightness. */
export function hueShift(colour: string, degrees: number): string {
  const hex = mix(colour, colour, 0);
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as [
    number,
    number,
    number,
  ];
  const max = Math.max(red, green, blue);
  const chroma = max - Math.min(red, green, blue);
  if (chroma === 0) return hex;

  // Hues are counted in sixths of the colour circle.
  let hue = (red - green) / chroma + 4;
  if (max === red) hue = (green - blue) / chroma;
  else if (max === green) hue = (blue - red) / chroma + 2;
  hue += degrees / 60;

  const channel = (offset: number) => {
    const place = (((hue + offset) % 6) + 6) % 6;
    const share = Math.min(1, Math.max(0, Math.min(place, 4 - place)));
    return Math.round(max - chroma * share)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${channel(5)}${channel(3)}${channel(1)}`;
}
