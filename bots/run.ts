import { rmSync } from 'node:fs';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { bundleProgram, REPOSITORY } from '../test/bundle.ts';
import { botDevice } from './botDevice.ts';

/** Runs a bot's program on the app's own engine: `npm run bot [-- path/to/program.ts]`. */

const { env } = process;
const token = env.HALU_BOT_TOKEN?.trim();
if (!token) {
  console.error('Set HALU_BOT_TOKEN to the token that Halu showed you.');
  process.exit(1);
}
// Without them, the backend of `npm start`.
env.EXPO_PUBLIC_SUPABASE_URL ||= 'http://localhost:4258';
env.EXPO_PUBLIC_SUPABASE_ANON_KEY ||= PUBLIC_KEY;

const home = env.HALU_BOT_FOLDER || path.join(import.meta.dirname, '.data');
Object.assign(globalThis, { thisDevice: botDevice(home, token) });

// In the repository, so that it finds its packages.
const folder = path.join(REPOSITORY, `.cache/bot-${process.pid}`);
const file = path.join(folder, 'program.mjs');
await bundleProgram(
  path.resolve(process.argv[2] ?? path.join(import.meta.dirname, 'example.ts')),
  file,
);
process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit());
await import(pathToFileURL(file).href);
