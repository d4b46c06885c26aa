import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import path from 'node:path';
import { cloneDatabase } from '../dev-backend/database.ts';
import { startBackend } from '../dev-backend/server.ts';
import { buildAndroid } from '../scripts/buildAndroid.ts';
import { buildWeb } from '../scripts/buildWeb.ts';
import { bundleApp, REPOSITORY } from './bundle.ts';
import { MIGRATED, startMigratedPostgres } from './migratedPostgres.ts';
import { startPushService } from './pushService.ts';
import { TURN_SETTINGS } from './turnServer.ts';

export type Services = ReturnType<typeof createServices>['services'];

/** The services that all tests of a run share. Each service starts when it is first requested. */
export function createServices() {
  // In the repository, so that the bundled app finds its packages.
  const cache = path.join(REPOSITORY, '.cache');
  mkdirSync(cache, { recursive: true });
  const folder = mkdtempSync(path.join(cache, 'test-'));
  const webFolder = path.join(folder, 'web');
  const starts: Promise<unknown>[] = [];
  const endings: (() => unknown)[] = [() => rmSync(folder, { recursive: true, force: true })];

  /** Starts a service at the first call, and returns the same promise for all later calls. */
  const once = <T>(start: () => Promise<T>) => {
    let started: Promise<T> | undefined;
    return () => {
      if (!started) {
        started = start();
        starts.push(started);
      }
      return started;
    };
  };

  const postgres = once(async () => {
    const server = await startMigratedPostgres();
    endings.push(server.stop);
    return server;
  });
  let databases = 0;
  const database = async () =>
    cloneDatabase((await postgres()).url, MIGRATED, `copy_${++databases}`);

  const backend = once(async () => {
    const databaseUrl = await database();
    const push = await startPushService();
    const functionSettings = { PUSH_SERVICE_URL: push.address, ...TURN_SETTINGS };
    const { address, tokens, close } = await startBackend({
      databaseUrl,
      folder,
      webFolder,
      functionSettings,
    });
    endings.push(push.close, close);
    const endedToken = tokens.sign({ role: 'authenticated', exp: 1 });
    return {
      secretKey: tokens.secretKey,
      endedToken,
      address,
      databaseUrl,
      pushService: push.address,
    };
  });

  const services = {
    /** Address of a new copy of the migrated database. */
    database,

    /** The backend that all devices and browsers share. */
    backend,

    /** The file with the app for devices. */
    app: once(async () => {
      const file = path.join(folder, 'app.cjs');
      await bundleApp(file);
      return file;
    }),

    /** Address of the exported app, with the shared backend. */
    site: once(async () => {
      const [{ address }, build] = await Promise.all([backend(), buildWeb()]);
      symlinkSync(build, webFolder);
      return address;
    }),

    /** The file with the release bundle for Android. */
    android: once(buildAndroid),

    /** The address at which Playwright connects to the browser. */
    browser: once(async () => {
      // Imported here because it takes half a second, which other tests need not wait for.
      const { startChromium } = await import('../e2e/chromium.ts');
      const server = await startChromium();
      endings.push(() => server.close());
      return server.wsEndpoint();
    }),
  };

  return {
    services,
    async end() {
      await Promise.allSettled(starts);
      for (const end of endings.reverse()) await end();
    },
  };
}
