import { toIso, toMillis } from './times';

/** Data from other devices, before it is checked. None of the checks below throws. */
export type Fields = Record<string, unknown>;

const MAX_TIME_LENGTH = 40;

export const isObject = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null;

export function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // JSON has no `undefined`, so this result always means invalid JSON.
    return undefined;
  }
}

export const isText = (value: unknown, maxLength: number): value is string =>
  typeof value === 'string' && value.length <= maxLength;

export const matches = (value: unknown, pattern: RegExp): value is string =>
  typeof value === 'string' && pattern.test(value);

export const isNumber = (value: unknown, min: number, max = Number.MAX_VALUE): value is number =>
  typeof value === 'number' && value >= min && value <= max;

export const isInteger = (value: unknown, min: number, max = Number.MAX_VALUE): value is number =>
  isNumber(value, min, max) && Number.isInteger(value);

export const isOneOf = <T>(value: unknown, choices: readonly T[]): value is T =>
  choices.includes(value as T);

export const isMessageId = (value: unknown): value is string => matches(value, /^[\da-f-]{8,64}$/i);

/** A text that is longer than allowed is dropped, not cut. */
export const textOf = (value: unknown, maxLength: number): string | undefined =>
  (isText(value, maxLength) && value) || undefined;

export const trimmedTextOf = (value: unknown, maxLength: number): string | undefined =>
  typeof value === 'string' ? textOf(withoutLoneSurrogates(value).trim(), maxLength) : undefined;

/** Removes lone surrogates. JSON can contain them, but `encodeURIComponent` throws on them. */
export const withoutLoneSurrogates = (text: string): string =>
  text.replace(/[\ud800-\udfff]/gu, '');

export const timeOf = (value: unknown): string | undefined =>
  isText(value, MAX_TIME_LENGTH) && !Number.isNaN(toMillis(value)) ? toIso(value) : undefined;
