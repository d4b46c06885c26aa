import { realpathSync, statSync } from 'node:fs';
import { registerHooks } from 'node:module';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { PUBLIC_KEY } from '../dev-backend/tokens.ts';
import { bundleProgram } from '../test/bundle.ts';
import { botDevice } from './botDevice.ts';

/** Runs a bot's program with the app's own code: `npm run bot [-- path/to/program.ts]`. */

const { env } = process;
const token = env.HALU_BOT_TOKEN?.trim();
if (!token) end('Set HALU_BOT_TOKEN to the token that Halu showed you.');
if (!/^[\da-f-]{36}:./.test(token))
  end('HALU_BOT_TOKEN is not a whole token. It has two parts with a colon between them.');
// If these are missing, use the backend of `npm start`.
env.EXPO_PUBLIC_SUPABASE_URL ||= 'http://localhost:4258';
env.EXPO_PUBLIC_SUPABASE_ANON_KEY ||= PUBLIC_KEY;

const home = env.HALU_BOT_FOLDER || path.join(import.meta.dirname, '.data');
try {
  Object.assign(globalThis, { thisDevice: botDevice(home, token) });
} catch (error) {
  end((error as Error).message);
}

const program = findProgram(process.argv[2] ?? path.join(import.meta.dirname, 'example.ts'));
const { href } = pathToFileURL(program);
const source = await bundleProgram(program);
// Errors then name the lines of the program instead of the bundle's.
process.setSourceMapsEnabled(true);
// Loaded from memory, so that no file is left behind, however the bot ends.
registerHooks({
  load: (url, context, next) =>
    url === href ? { format: 'module', source, shortCircuit: true } : next(url, context),
});
await import(href);

/** Node loads a file by its real path, so this follows symbolic links. */
function findProgram(file: string): string {
  if (!statSync(file, { throwIfNoEntry: false })?.isFile()) end(`There is no file ${file}.`);
  return realpathSync(file);
}

function end(reason: string): never {
  console.error(reason);
  process.exit(1);
}
