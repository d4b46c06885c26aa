import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { cloneDatabase, createDatabase, migrate } from '../dev-backend/database.ts';
import { startThrowawayPostgres } from '../dev-backend/postgres.ts';
import { startBackend } from '../dev-backend/server.ts';
import { loadOnce } from '../src/platform/loadOnce.ts';
import { bundleApp, REPOSITORY } from './bundle.ts';

/** What one run has only once. Test files run in processes of their own and ask by HTTP. */
export interface Services {
  /** Address of a new copy of the migrated database. */
  database: string;
  /** The backend that all devices and browsers share. */
  backend: { address: string; databaseUrl: string };
  /** The file with the app for devices. */
  app: string;
}

const ADDRESS = 'HALU_TEST_SERVICES';
const TEMPLATE = 'migrated';

/** Starts nothing yet: each service begins with the first question, so plain tests wait for none. */
export async function offerServices(): Promise<() => Promise<void>> {
  // In the repository, so that the bundled app finds its packages.
  const cache = path.join(REPOSITORY, '.cache');
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(path.join(cache, 'test-'));
  const endings: (() => unknown)[] = [() => rmSync(folder, { recursive: true, force: true })];
  let databases = 0;

  const postgres = loadOnce(async () => {
    const server = await startThrowawayPostgres();
    endings.push(server.stop);
    await migrate(await createDatabase(server.url, TEMPLATE));
    return server;
  });
  const cloneTemplate = async () =>
    cloneDatabase((await postgres()).url, TEMPLATE, `copy_${++databases}`);
  const backend = loadOnce(async () => {
    const databaseUrl = await cloneTemplate();
    const { address, close } = await startBackend({ databaseUrl, folder });
    endings.push(close);
    return { address, databaseUrl };
  });
  const app = loadOnce(async () => {
    const file = path.join(folder, 'app.cjs');
    await bundleApp(file);
    return file;
  });
  const services: { [name in keyof Services]: () => Promise<Services[name]> } = {
    database: cloneTemplate,
    backend,
    app,
  };

  const server = createServer(async (request, response) => {
    try {
      const service = services[request.url?.slice(1) as keyof Services];
      response.end(JSON.stringify(await service()));
    } catch (error) {
      console.error(error);
      response.writeHead(500).end(String(error));
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  endings.push(() => server.close());
  process.env[ADDRESS] = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return async () => {
    for (const end of endings.reverse()) await end();
  };
}

export async function askService<Name extends keyof Services>(name: Name): Promise<Services[Name]> {
  const response = await fetch(`${process.env[ADDRESS]}/${name}`);
  if (!response.ok) throw new Error(await response.text());
  return response.json();
}
