/**
 * Goes before and after marked words within a text. Android gives them no padding, so a narrow space
 * keeps them from the edges of their background.
 */
export const textEdge: string = '\u202F';
