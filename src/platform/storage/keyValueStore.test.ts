/*
 * Runs the SQLite store on a real database file and loads the module anew to see what the file
 * kept. Each test starts without that file, and `store` refers to the module loaded last.
 */
import { globSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { expectWarnings } from '../../../test/warnings';
import type { KeyValueStore } from './keyValueStore';

const file = path.join(thisDevice.folder, 'halu_values.db');
let store: KeyValueStore;

/**
 * Loads the phone's store again, as after a restart. It works in tests because it only needs
 * SQLite.
 */
async function restart() {
  // The store answers reads from a map in memory. Without this reset, the import would return the
  // same module, and the file wouldn't be read again.
  vi.resetModules();
  ({ keyValueStore: store } = await import('./keyValueStore.ts'));
}

beforeEach(async () => {
  // The pattern also matches side files such as the journal. `recursive` is needed because one
  // test creates `-shm` as a directory.
  for (const name of globSync(`${file}*`)) rmSync(name, { recursive: true });
  await restart();
});

test('entries survive a restart, and deleted texts are erased from the files', async () => {
  await store.setItem('theme', 'night');
  await store.setItem('draft', 'first draft '.repeat(1000));
  await store.setItem('draft', 'second draft '.repeat(1000));
  await store.setItem('note', 'a deleted note');
  await store.removeItem('note');
  await restart();
  // The keys now come in the order of the primary key, although "theme" was set first.
  expect(await store.getAllKeys()).toEqual(['draft', 'theme']);
  expect(await store.getItem('theme')).toBe('night');
  expect(await store.getItem('note')).toBeNull();
  // Latin-1 turns each byte into one character, so binary content can be searched for plain text.
  const files = globSync(`${file}*`).map((name) => readFileSync(name, 'latin1'));
  expect(files.join()).toContain('second draft');
  expect(files.join()).not.toMatch(/first draft|deleted note/);
});

test('on a full phone, entries can be read, changed and removed', async () => {
  await store.setItem('lock', 'on');
  await store.setItem('session', 'asha');
  // SQLite can create neither a write-ahead log nor a journal.
  mkdirSync(`${file}-shm`);
  // The link leads into a folder that doesn't exist, so no journal can be created through it. The
  // store then has to repeat the change with its journal in memory.
  symlinkSync('nowhere/at all', `${file}-journal`);
  await restart();
  expect(await store.getItem('lock')).toBe('on');
  await store.setItem('lock', 'off');
  await store.removeItem('session');
  await restart();
  expect(await store.getAllKeys()).toEqual(['lock']);
  expect(await store.getItem('lock')).toBe('off');
});

test('a damaged file is replaced, so that entries can be stored again', async () => {
  writeFileSync(file, 'no database '.repeat(1000));
  expectWarnings(/\[KeyValueStore\] damaged/);
  await store.setItem('theme', 'day');
  await restart();
  expect(await store.getItem('theme')).toBe('day');
});
