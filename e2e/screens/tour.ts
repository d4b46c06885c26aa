import { globSync, readFileSync } from 'node:fs';
import { expect } from 'vitest';
import type { Person } from '../../test/person.ts';
import { type Ids, type LivedIn, livedIn } from './livedIn.ts';
import { type Stop, stopsByRoute, type Words } from './stops.ts';

/** A person who visits the screens, in a browser or on a phone. */
export interface Tourist {
  language: string;
  isWide: boolean;
  /** Opens an address, after closing everything from the previous stop. */
  goesTo(address: string): Promise<void>;
  sees(words: RegExp): Promise<void>;
  presses(name: RegExp): Promise<void>;
  holds(name: RegExp): Promise<void>;
  fillsIn(name: RegExp, text: string): Promise<void>;
}

/** Returns the faults of the current screen. */
export type Inspect = (name: string) => Promise<string[]>;

const ROUTES = globSync('**/[!_]*.tsx', { cwd: 'src/routes' }).map((file) => file.slice(0, -4));

/** Visits every stop in an account with real data. Returns all faults that `inspect` has found. */
export async function tour(tourist: Tourist, inspect: Inspect): Promise<string[]> {
  const faults: string[] = [];
  const world = await livedIn(async (asha) => {
    for (const [name, stop] of stopsOf({} as Ids))
      if (stop.only === 'signedOut') faults.push(...(await visit(tourist, name, stop, inspect)));
    await signIn(tourist, asha);
  });
  const width = tourist.isWide ? 'wide' : 'narrow';
  for (const [name, stop] of stopsOf(world.ids))
    if ((stop.only ?? width) === width)
      faults.push(...(await visit(tourist, name, stop, inspect, world)));
  return faults;
}

/** Visits every stop that the demo has. The demo must already be open. */
export async function tourOfDemo(tourist: Tourist, ids: Ids, inspect: Inspect): Promise<string[]> {
  const faults: string[] = [];
  for (const [name, { at, demo }] of stopsOf(ids))
    if (demo) faults.push(...(await visit(tourist, name, { at, sees: demo }, inspect)));
  return faults;
}

function stopsOf(ids: Ids): [name: string, Stop][] {
  const stops = stopsByRoute(ids);
  expect(Object.keys(stops).sort(), 'routes with a stop').toEqual(ROUTES.sort());
  return Object.values(stops).flatMap(Object.entries<Stop>);
}

async function signIn(tourist: Tourist, { email, password }: Person) {
  const named = (words: Words) => patternOf(tourist, words, true);
  await tourist.goesTo('login');
  await tourist.fillsIn(named('auth.email'), email);
  await tourist.fillsIn(named('auth.password'), password);
  await tourist.presses(named('auth.signIn'));
  await tourist.sees(named('chats.search'));
}

async function visit(
  tourist: Tourist,
  name: string,
  { at, steps = [], sees, ends, needs }: Stop,
  inspect: Inspect,
  world?: LivedIn,
): Promise<string[]> {
  const named = (words: Words) => patternOf(tourist, words, true);
  try {
    await tourist.goesTo(at);
    const call = needs === 'call' ? await world?.rings() : undefined;
    if (world && needs && needs !== 'call') {
      await tourist.fillsIn(named('scan.paste'), await world[needs]());
      await tourist.presses(named('common.next'));
    }
    for (const step of steps)
      if (typeof step === 'string') await tourist.presses(named(step));
      else if (step instanceof RegExp) await tourist.presses(step);
      else if ('holds' in step) await tourist.holds(named(step.holds));
      else await tourist.fillsIn(named(step.fillsIn), step.with);
    await tourist.sees(patternOf(tourist, sees, false));
    const faults = await inspect(name);
    if (ends) {
      await tourist.presses(named(ends.presses));
      await tourist.sees(named(ends.sees));
    }
    if (call) {
      await call.end();
      await tourist.sees(patternOf(tourist, 'calls.missedVoice', false));
    }
    return faults.map((fault) => `${name}: ${fault}`);
  } catch (error) {
    throw new Error(`At the stop "${name}": ${(error as Error).message}`, { cause: error });
  }
}

const tables = new Map<string, Record<string, string>>();

/**
 * Matches a label that starts with the text, and may continue with a hint or value. Words that
 * people wrote may be anywhere.
 */
function patternOf({ language }: Tourist, words: Words, isName: boolean): RegExp {
  if (!tables.has(language))
    tables.set(language, JSON.parse(readFileSync(`src/i18n/texts/${language}.json`, 'utf8')));
  const text = tables.get(language)?.[words];
  const source = escaped(text ?? words).replace(/{{\w+}}/g, '.+');
  return new RegExp(text && isName ? `^${source}($|[,.:\\n])` : source, 'i');
}

/** Escapes a text for a regular expression, except braces, which mark placeholders. */
export const escaped = (text: string): string => text.replace(/[.*+?^$()[\]|\\]/g, '\\$&');
