import { mix } from './colours';
import type { ThemePalette } from './palettes';

/**
 * Adapts a colour that is made for a screen's background, to be readable on the person's own
 * bubbles.
 */
export const onOwnBubble = (c: ThemePalette, colour: string): string => mix(colour, c.onMine, 0.6);
