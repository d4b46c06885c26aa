import { spawn } from 'node:child_process';
import path from 'node:path';
import { ROOT, SETTINGS } from './buildWeb.ts';

/** Serves the app from its sources: a saved change shows at once, and the screen keeps its state. */
export function serveLive(backend: string, port: number) {
  const expo = path.join(ROOT, 'node_modules/.bin/expo');
  const server = spawn(expo, ['start', '--localhost', '--port', String(port)], {
    cwd: ROOT,
    // With CI set, no file is watched.
    env: { ...process.env, ...SETTINGS, CI: undefined, EXPO_PUBLIC_SUPABASE_URL: backend },
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  // Two names for two people: it refuses two.localhost.
  return {
    addresses: [`http://localhost:${port}`, `http://127.0.0.1:${port}`],
    stop: () => server.kill(),
  };
}
