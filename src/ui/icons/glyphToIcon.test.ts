// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { glyphToIcon } from './glyphToIcon';
import { isIconName } from './Icon';

// The suffix matters: "star" gives the filled star, but "star-outline" the line icon. Undefined
// means that there is no replacement, as for the empty name.
test.each([
  ['star', 'starFilled'],
  ['star-outline', 'star'],
  ['heart-outline', 'heart'],
  ['notifications-off-outline', 'bellOff'],
  ['checkmark-circle-sharp', 'checkCircle'],
  ['cloud-offline-outline', 'cloud'],
  ['cloud-done-outline', undefined],
  ['volume-mute', undefined],
  ['', undefined],
])('the font icon %j is replaced by our own icon %j', (glyph, icon) => {
  expect(glyphToIcon(glyph)).toBe(icon);
});

test('names of inherited properties such as "constructor" are not icons', () => {
  // A plain property lookup would find these on `Object.prototype` and return something other than
  // undefined.
  for (const name of ['__proto__', 'constructor', 'toString']) {
    expect(isIconName(name)).toBe(false);
    expect(glyphToIcon(name)).toBeUndefined();
  }
  // Makes sure that the guard doesn't pass the checks above by rejecting every name.
  expect(isIconName('record')).toBe(true);
  expect(isIconName('navigate')).toBe(true);
});
