/*
 * Checks how the device's languages lead to the language of the app, and a language code to its
 * script. The device is mocked, and each test sets its answer for a single call.
 */
import { expect, test, vi } from 'vitest';
import { deviceLanguages } from '@/platform/system/locale';
import { resolveLanguage, scriptFor } from './languages';

vi.mock('@/platform/system/locale', () => ({ deviceLanguages: vi.fn() }));

// French is skipped because there is no translation. "constructor" is compared with the codes of a
// list, so it finds no inherited property.
test.each([
  [['fr', 'hi'], 'hi'],
  [['fr', 'constructor'], 'en'],
  [[], 'en'],
])('on a device with the languages %j, the app uses "%s"', (languages, code) => {
  vi.mocked(deviceLanguages).mockReturnValueOnce(languages);
  expect(resolveLanguage('system')).toBe(code);
});

test('the app uses English if the languages of the device cannot be read', () => {
  vi.mocked(deviceLanguages).mockImplementationOnce(() => {
    throw new Error('not available');
  });
  expect(resolveLanguage('system')).toBe('en');
});

// The unknown code "xx" falls back to Latin.
test('Hindi and Marathi share a script', () => {
  expect(['hi', 'mr', 'xx'].map(scriptFor)).toEqual(['deva', 'deva', 'latin']);
});
