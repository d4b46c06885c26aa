import { expect, test } from 'vitest';
import { SUPABASE_URL } from '@/core/backend';
import { ownObjectUrl } from './uploadObject';

const OBJECT = '/storage/v1/object/public/space-media/a/icon.png';

test.each([
  [`${SUPABASE_URL}${OBJECT}`, true],
  [`https://other-name.test${OBJECT}`, true],
  ['https://spy.test/icon.png', false],
  [`https://spy.test/?${OBJECT}`, false],
  [`https://spy.test/#${OBJECT}`, false],
  ['data:image/svg+xml,<svg/>', false],
])('an icon is only loaded from our own backend: %s', (url, isLoaded) => {
  expect(ownObjectUrl(url)).toBe(isLoaded ? `${SUPABASE_URL}${OBJECT}` : null);
});
