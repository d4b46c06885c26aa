import { type Database, type Driver, openQueued } from './databaseQueue';
import type { Answer, Task } from './databaseWorker';

let spare: Promise<Worker> | undefined;

/** Loads and starts SQLite in advance, for the next database that is opened. */
export async function prepareDatabase(): Promise<void> {
  spare ??= startWorker();
  await spare;
}

export const openDatabase = (name: string): Promise<Database> =>
  openQueued(name, () => startDriver(name));

export async function openSetAside(name: string): Promise<Database | null> {
  const folder = (await foldersOf(name)).at(-2);
  return folder ? openQueued(folder, () => startDriver(name, folder)) : null;
}

async function startDriver(name: string, folder?: string): Promise<Driver> {
  // Asks the browser not to delete our data when space runs low. The browser may refuse.
  void navigator.storage.persist();
  const prepared = spare;
  spare = undefined;
  const worker = await (prepared?.catch(startWorker) ?? startWorker());
  const ask = <T>(task: Task, ...values: unknown[]) => askWorker<T>(worker, task, ...values);

  try {
    await ask('open', name, folder ?? (await foldersOf(name)).at(-1) ?? `.${name}`);
  } catch (error) {
    worker.terminate();
    throw error;
  }
  return {
    execute: (script) => ask('execute', script),
    all: (sql, values) => ask('all', sql, values),
    run: (sql, values) => ask('run', sql, values),
    runMany: (sql, rows) => ask('runMany', sql, rows),
    close: () => ask<void>('close').finally(() => worker.terminate()),
  };
}

/**
 * `getDirectory` fails in Firefox's private windows. Without HTTPS, `navigator.storage` is missing.
 */
export const canKeepDatabases = async (): Promise<boolean> => {
  try {
    await navigator.storage.getDirectory();
    return true;
  } catch {
    return false;
  }
};

export async function deleteDatabase(name: string): Promise<void> {
  await removeFolders(await foldersOf(name));
}

export async function setDatabaseAside(name: string): Promise<void> {
  const folders = await foldersOf(name);
  const storage = await navigator.storage.getDirectory();
  await storage.getDirectoryHandle(`${folders.at(-1)}~`, { create: true });
  await removeFolders(folders.slice(0, -1));
}

/**
 * Returns the folders of a database, of which the last one is in use. They are hidden and start
 * with the database's name. Browsers can't rename folders, so after a database was set aside, the
 * next one gets a folder with a longer name.
 */
async function foldersOf(name: string): Promise<string[]> {
  const storage = await navigator.storage.getDirectory();
  const folders: string[] = [];
  for await (const folder of storage.keys())
    if (folder.startsWith(`.${name}`)) folders.push(folder);
  return folders.sort();
}

async function removeFolders(folders: string[]): Promise<void> {
  const storage = await navigator.storage.getDirectory();
  for (const folder of folders) await storage.removeEntry(folder, { recursive: true });
}

async function startWorker(): Promise<Worker> {
  const worker = new Worker(new URL('./databaseWorker', window.location.href));
  try {
    await askWorker(worker, 'start');
    return worker;
  } catch (error) {
    worker.terminate();
    throw error;
  }
}

/** There is only one open request at a time, so the next response belongs to it. */
const askWorker = <T>(worker: Worker, task: Task, ...values: unknown[]) =>
  new Promise<T>((resolve, reject) => {
    worker.onerror = (event) => reject(new Error(event.message));
    worker.onmessage = ({ data }: MessageEvent<Answer>) =>
      'failure' in data ? reject(new Error(data.failure)) : resolve(data.result as T);
    worker.postMessage([task, ...values]);
  });
