/** The same in every theme, because texts on a story have to be readable on any photo. */
export const STAGE = '#070808';
export const INK = '#FFFFFF';
export const FAINT_INK = 'rgba(255,255,255,0.78)';
export const LINE = 'rgba(255,255,255,0.28)';
export const SHADE = 'rgba(0,0,0,0.5)';
