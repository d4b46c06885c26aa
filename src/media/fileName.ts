import { cutText } from '@/core/cutText';

const MAX_LENGTH = 255;
/** Control and zero-width characters, and those that turn the direction of a text. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
const HIDDEN = /[\0-\x1f\x7f\u200b-\u200f\u202a-\u202e\u2066-\u2069]/g;
/** Halves of characters: no address can be made of them. */
const HALVES = /[\ud800-\udfff]/gu;

/** A name from outside as it may be shown and stored. */
export function sanitizeFileName(name: unknown): string | undefined {
  if (typeof name !== 'string') return undefined;
  const last = name.slice(Math.max(name.lastIndexOf('/'), name.lastIndexOf('\\')) + 1);
  const clean = last.replace(HIDDEN, '').trim().replace(/^\.+/, '');
  return cutText(clean, MAX_LENGTH).replace(HALVES, '') || undefined;
}

/** File systems take 255 bytes, and a letter can have three of them. The ending stays. */
export function storableName(name: string): string {
  if (new TextEncoder().encode(name).length <= 255) return name;
  const ending = /\.\w{1,8}$/.exec(name)?.[0] ?? '';
  return cutText(name, 85 - ending.length).replace(HALVES, '') + ending;
}
