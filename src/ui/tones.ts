import type { ThemePalette } from '@/theme/palettes';

export type Tone = 'info' | 'success' | 'warning' | 'danger';

/** Warnings have the colours of "danger", because the palette has none for them. */
export function coloursOfTone(c: ThemePalette, tone: Tone): { tint: string; ink: string } {
  if (tone === 'info') return { tint: c.accentTint, ink: c.accentText };
  if (tone === 'success') return { tint: c.successTint, ink: c.success };
  return { tint: c.dangerTint, ink: c.danger };
}
