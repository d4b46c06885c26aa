import { friendlyError } from '@/core/backend';
import { type Phrase, tx } from '@/i18n/phrases';
import { fill, type TextParams } from '@/i18n/translate';

/** An error that the device raises itself. Its text is English, like those of the server. */
export class SpacesError extends Error {
  override name = 'SpacesError';

  constructor(phrase: Phrase, params: TextParams = {}) {
    super(fill(phrase, params));
  }
}

/** Errors that contain a value. The first matching one is used. */
const NAMING: Phrase[] = [
  'You need the {{permission}} permission in #{{channel}}.',
  'You need the {{permission}} permission.',
  'You need {{permission}}.',
  "You can't assign or remove {{role}}.",
  'Slowmode is on. Wait {{seconds}}s.',
  '🛡️ Blocked by Guardian: “{{rule}}”.',
  'This channel is full ({{limit}}/{{limit}}).',
  'Upload failed: {{reason}}',
  'Download failed ({{status}})',
];

/** The text to show for an error of either backend, in the person's language. */
export function failureText(error: unknown, fallback?: Phrase): string {
  const text = friendlyError(error, fallback);
  for (const phrase of NAMING) {
    const params = paramsOf(text, phrase);
    if (params) return tx(phrase, params);
  }
  return text;
}

const PLACEHOLDER = /\{\{(\w+)\}\}/g;

function paramsOf(text: string, phrase: Phrase): TextParams | null {
  const pattern = phrase.replace(/[.()]/g, '\\$&').replace(PLACEHOLDER, '(.*?)');
  // `fill` begins a text with this mark if a value is in Urdu.
  const values = new RegExp(`^\\u200e?${pattern}$`, 's').exec(text);
  if (!values) return null;
  return Object.fromEntries(
    Array.from(phrase.matchAll(PLACEHOLDER), ([, name], index) => [name, values[index + 1]]),
  );
}
