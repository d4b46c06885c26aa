import { cutText } from '@/core/cutText';

const MAX_LENGTH = 255;
/** Control and zero-width characters, and those that turn the direction of a text. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const HIDDEN = /[\0-\x1f\x7f\u200b-\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Lone surrogates, because addresses can't contain them. */
const HALVES = /[\ud800-\udfff]/gu;

/** Cleans a file name from outside, so that it can be shown and stored. */
export function sanitizeFileName(name: unknown): string | undefined {
  if (typeof name !== 'string') return undefined;
  const last = name.slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1);
  const clean = last.replace(HIDDEN, '').trim().replace(/^\.+/, '');
  return cutText(clean, MAX_LENGTH).replace(HALVES, '') || undefined;
}

/**
 * Shortens a name for file systems, which allow 255 bytes. A letter can have three bytes. The file
 * extension is kept.
 */
export function storableName(name: string): string {
  if (new TextEncoder().encode(name).length <= 255) return name;
  const ending = /\.\w{1,8}$/.exec(name)?.[0] ?? '';
  return cutText(name, 85 - ending.length).replace(HALVES, '') + ending;
}
