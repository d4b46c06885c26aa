import { mix } from './colours';
import type { ThemePalette } from './palettes';

/** A colour that reads on the ground of a screen, made to read on an own bubble. */
export const onOwnBubble = (c: ThemePalette, colour: string): string => mix(colour, c.onMine, 0.6);
