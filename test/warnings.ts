import { format } from 'node:util';
import { afterEach, expect } from 'vitest';

let said: string[] = [];
let expected: RegExp[] = [];
let allowed: RegExp[] = [];

/** The test fails unless each of these warnings was logged before its end. */
export function expectWarnings(...patterns: RegExp[]): void {
  expected.push(...patterns);
}

/** Allows warnings that depend on timing, such as for a request that runs when going offline. */
export function allowWarnings(...patterns: RegExp[]): void {
  allowed.push(...patterns);
}

/** Makes a test fail if the app logs any other warning. */
export function failOnWarnings(): void {
  for (const kind of ['warn', 'error'] as const)
    console[kind] = (...words) => void said.push(format(...words));

  afterEach(() => {
    const known = [...expected, ...allowed];
    const unexpected = said.filter((text) => !known.some((pattern) => pattern.test(text)));
    const missing = expected.filter((pattern) => !said.some((text) => pattern.test(text)));
    [said, expected, allowed] = [[], [], []];
    expect(unexpected, 'warnings that the test does not expect').toEqual([]);
    expect(missing, 'expected warnings that were not given').toEqual([]);
  });
}
