import { ATTACHMENT_FORMAT_V2, isValidChunkSize } from '@/media/attachmentFormat';
import {
  isNumber,
  isObject,
  isOneOf,
  isText,
  matches,
  readJson,
  textOf,
} from '@/messages/format/untrusted';

export const MAX_STORY_TEXT = 700;
export const MAX_STORY_CAPTION = 500;
export const MAX_STORY_PROMPT = 120;
export const MAX_STORY_VIDEO_MS = 30_000;
export const STORY_FONTS = ['sans', 'serif', 'mono', 'bold'] as const;
export const STORY_QUICK_REACTIONS = ['❤️', '😂', '😮', '😢', '👏', '🔥'] as const;

const MAX_MEDIA_TEXT = 512;
const FALLBACK_BACKGROUND = '#0E7490';
const QUOTE_LENGTH = 80;

export type StoryFont = (typeof STORY_FONTS)[number];

/** The path of an encrypted photo or video, and what is needed to decrypt it. */
export interface StoryMediaRef {
  path: string;
  key: string;
  nonce: string;
  hash: string;
  mimeType: string;
  size: number;
  width?: number;
  height?: number;
  durationMs?: number;
  /** `v` and `chunkSize` are missing in the older format, which is encrypted as one block. */
  v?: typeof ATTACHMENT_FORMAT_V2;
  chunkSize?: number;
}

/**
 * The content of a story, which is encrypted as JSON. `prompt` is the question of the day that the
 * story answers.
 */
export type StoryPayload = { t: 'story'; prompt?: string } & (
  | { kind: 'text'; text: string; bg: string; font: StoryFont }
  | { kind: 'image' | 'video'; caption?: string; media: StoryMediaRef }
);

/**
 * Returns null if the text is not a valid story. Minor errors, such as a wrong colour, don't make
 * it invalid.
 */
export function parseStoryPayload(json: string): StoryPayload | null {
  const value = readJson(json);
  if (!isObject(value) || value.t !== 'story') return null;
  const { kind, text } = value;
  const prompt = textOf(value.prompt, MAX_STORY_PROMPT)?.trim() || undefined;

  if (kind === 'text') {
    if (!isText(text, MAX_STORY_TEXT) || text.trim() === '') return null;
    const bg = matches(value.bg, /^#[\da-f]{6}$/i) ? value.bg : FALLBACK_BACKGROUND;
    const font = isOneOf(value.font, STORY_FONTS) ? value.font : 'sans';
    return { t: 'story', kind, text, bg, font, prompt };
  }
  if (kind !== 'image' && kind !== 'video') return null;
  const media = readMediaRef(value.media);
  if (!media?.mimeType.startsWith(`${kind}/`)) return null;
  return { t: 'story', kind, caption: textOf(value.caption, MAX_STORY_CAPTION), media, prompt };
}

function readMediaRef(value: unknown): StoryMediaRef | null {
  if (!isObject(value)) return null;
  const [path, key, nonce, hash, mimeType] = ['path', 'key', 'nonce', 'hash', 'mimeType'].map(
    (name) => textOf(value[name], MAX_MEDIA_TEXT),
  );
  const [size, width, height, durationMs] = ['size', 'width', 'height', 'durationMs']
    .map((name) => value[name])
    .map((number) => (isNumber(number, 0) ? number : undefined));
  if (!path || !key || !nonce || !hash || !mimeType || size === undefined) return null;

  const media = { path, key, nonce, hash, mimeType, size, width, height, durationMs };
  const { v = 1, chunkSize } = value;
  if (v === 1) return media;
  return v === ATTACHMENT_FORMAT_V2 && isValidChunkSize(chunkSize)
    ? { ...media, v, chunkSize }
    : null;
}

export const serverStoryType = ({ kind }: StoryPayload) => (kind === 'text' ? 'text' : 'media');

export const mediaPathOf = (payload: StoryPayload): string | null =>
  payload.kind === 'text' ? null : payload.media.path;

/** Returns the text in one line, or the caption. Empty for a photo or video without a caption. */
export function storyWords(payload: StoryPayload, maxLength: number): string {
  const words =
    payload.kind === 'text' ? payload.text.replace(/\s+/g, ' ').trim() : (payload.caption ?? '');
  return words.length > maxLength ? `${firstOf(words, maxLength - 1)}…` : words;
}

/** Returns the beginning of a text, but never half an emoji. */
export const firstOf = (text: string, length: number): string =>
  text.slice(0, length).replace(/[\ud800-\udbff]$/, '');

export function storyPreview(payload: StoryPayload | null, maxLength = 60): string {
  if (!payload) return 'Story';
  const words = storyWords(payload, maxLength);
  if (payload.kind === 'text') return words;
  return payload.kind === 'image' ? `📷 ${words || 'Photo'}` : `🎥 ${words || 'Video'}`;
}

/** Replies and reactions are ordinary messages in the chat with the author. */
export const storyReplyText = (payload: StoryPayload | null, reply: string): string =>
  `↩️ Replied to your story · “${storyPreview(payload, QUOTE_LENGTH)}”\n${reply.trim()}`;

export const storyReactionText = (payload: StoryPayload | null, emoji: string): string =>
  `${emoji} Reacted to your story · “${storyPreview(payload, QUOTE_LENGTH)}”`;
