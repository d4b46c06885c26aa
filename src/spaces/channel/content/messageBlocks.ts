import { type MarkupToken, tokenize } from '../../model/markup';

/** A block of code, or a paragraph. */
export type Block = { code: string } | { pieces: MarkupToken[] };

export function messageBlocks(content: string): Block[] {
  const blocks: Block[] = [];
  const tokens = tokenize(content);
  for (const [place, token] of tokens.entries()) {
    if (token.t === 'codeblock') {
      blocks.push({ code: token.v.replace(/\n$/, '') });
      continue;
    }
    const piece = { ...token };
    if (piece.t === 'text') {
      // Drop the line breaks around a code block, because it always has its own lines.
      if (tokens[place - 1]?.t === 'codeblock') piece.v = piece.v.replace(/^\n/, '');
      if (tokens[place + 1]?.t === 'codeblock') piece.v = piece.v.replace(/\n$/, '');
      if (piece.v === '') continue;
    }
    const last = blocks.at(-1);
    if (last && 'pieces' in last) last.pieces.push(piece);
    else blocks.push({ pieces: [piece] });
  }
  return blocks;
}

const FEW_EMOJI = /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\s|\u200d|\ufe0f){1,12}$/u;

/** Whether a message has nothing but a few emoji. It is then shown large. */
export const isEmojiOnly = (content: string): boolean => FEW_EMOJI.test(content.trim());
