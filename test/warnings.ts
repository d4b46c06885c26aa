import { format } from 'node:util';
import { afterEach, expect } from 'vitest';

let said: string[] = [];
let expected: RegExp[] = [];
let allowed: RegExp[] = [];

/** By the end of this test, each of these has been said. */
export function expectWarnings(...patterns: RegExp[]): void {
  expected.push(...patterns);
}

/** For what depends on the moment: a request that is under way when the test cuts the line. */
export function allowWarnings(...patterns: RegExp[]): void {
  allowed.push(...patterns);
}

/** Whatever else the app warns of fails the test. */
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
