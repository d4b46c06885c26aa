import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { cloneDatabase, createDatabase, migrate } from '../dev-backend/database.ts';
import { startThrowawayPostgres } from '../dev-backend/postgres.ts';
import { startBackend } from '../dev-backend/server.ts';
import { startChromium } from '../e2e/chromium.ts';
import { buildWeb } from '../scripts/buildWeb.ts';
import { loadOnce } from '../src/platform/loadOnce.ts';
import { bundleApp, REPOSITORY } from './bundle.ts';

export type Services = ReturnType<typeof createServices>['services'];

const TEMPLATE = 'migrated';

/** What one run of tests has only once. Each service starts when it is first asked for. */
export function createServices() {
  // In the repository, so that the bundled app finds its packages.
  const cache = path.join(REPOSITORY, '.cache');
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(path.join(cache, 'test-'));
  const webFolder = path.join(folder, 'web');
  const endings: (() => unknown)[] = [() => rmSync(folder, { recursive: true, force: true })];

  const postgres = loadOnce(async () => {
    const server = await startThrowawayPostgres();
    endings.push(server.stop);
    await migrate(await createDatabase(server.url, TEMPLATE));
    return server;
  });
  let databases = 0;

  const services = {
    /** Address of a new copy of the migrated database. */
    database: async () => cloneDatabase((await postgres()).url, TEMPLATE, `copy_${++databases}`),

    /** The backend that all devices and browsers share. */
    backend: loadOnce(async () => {
      const databaseUrl = await services.database();
      const { address, close } = await startBackend({ databaseUrl, folder, webFolder });
      endings.push(close);
      return { address, databaseUrl };
    }),

    /** The file with the app for devices. */
    app: loadOnce(async () => {
      const file = path.join(folder, 'app.cjs');
      await bundleApp(file);
      return file;
    }),

    /** Address of the exported app, with the shared backend. */
    site: loadOnce(async () => {
      const [{ address }, build] = await Promise.all([services.backend(), buildWeb()]);
      symlinkSync(build, webFolder);
      return address;
    }),

    /** Where Playwright reaches the browser. */
    browser: loadOnce(async () => {
      const server = await startChromium();
      endings.push(() => server.close());
      return server.wsEndpoint();
    }),
  };

  return {
    services,
    async end() {
      for (const end of endings.reverse()) await end();
    },
  };
}
