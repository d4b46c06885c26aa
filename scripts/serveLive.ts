import { spawn } from 'node:child_process';
import path from 'node:path';
import { ROOT, SETTINGS } from './buildWeb.ts';

/** Serves the app from its sources. Saved changes appear at once, and screens keep their state. */
export function serveLive(backend: string, port: number) {
  const expo = path.join(ROOT, 'node_modules/.bin/expo');
  const server = spawn(expo, ['start', '--localhost', '--port', String(port)], {
    cwd: ROOT,
    // If CI is set, Expo does not watch the files.
    env: { ...process.env, ...SETTINGS, CI: undefined, EXPO_PUBLIC_SUPABASE_URL: backend },
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  // Two addresses for two people, because Expo refuses two.localhost.
  return {
    addresses: [`http://localhost:${port}`, `http://127.0.0.1:${port}`],
    stop: () => server.kill(),
  };
}
