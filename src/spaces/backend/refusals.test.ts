/*
 * Checks that a refusal appears in Hindi with its role name intact, in Latin and in Urdu script.
 */
import { expect, test } from 'vitest';
import { applyLanguage } from '@/i18n/translate';
import { failureText, SpacesError } from './refusals';

test.each(['Admin', 'ایڈمن'])(
  'an error that contains the role name "%s" is translated',
  async (role) => {
    await applyLanguage('hi');
    const refusal = new SpacesError("You can't assign or remove {{role}}.", { role });
    // `\W*` admits the direction mark that `fill` puts before Urdu values.
    expect(failureText(refusal)).toMatch(new RegExp(`^\\W*आप .*${role}.* रोल`));
  },
);
