import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, type OutputOptions, type Plugin } from 'rolldown';

export const REPOSITORY = path.resolve(import.meta.dirname, '..');

/** What each device has for itself: the parameters of the function that is the bundled app. */
export const OWN = [
  'thisDevice',
  'console',
  'fetch',
  'WebSocket',
  'Date',
  'setTimeout',
  'clearTimeout',
  'setInterval',
  'clearInterval',
] as const;

/** The part of the app that tests use, as one function: each call is a new run on a device. */
export const bundleApp = (file: string) =>
  bundle('test/app.ts', {
    file,
    format: 'cjs',
    banner: `'use strict'; module.exports = function ({ ${OWN} }, exports) {`,
    footer: 'return exports; };',
  });

/** A file that measures, with the parts of the app that it uses. */
export async function bundleBench(input: string, file: string): Promise<string> {
  await bundle(input, { file, format: 'esm' }, [outside]);
  return file;
}

/** A bot's program, with the parts of the app that it uses. */
export const bundleProgram = (input: string, file: string) =>
  bundle(input, { file, format: 'esm' });

/** Bundles a file for Node, with the same files of `platform/` that the tests load. */
async function bundle(input: string, output: OutputOptions, plugins: Plugin[] = []) {
  await build({
    input,
    plugins,
    cwd: REPOSITORY,
    platform: 'node',
    // Without state, so that all devices can share it.
    external: [/^node:/, 'libsodium-wrappers-sumo'],
    resolve: {
      alias: { '@': path.join(REPOSITORY, 'src') },
      extensions: ['.node.ts', '.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
      conditionNames: ['import', 'module', 'default'],
      mainFields: ['module', 'main'],
    },
    transform: {
      define: {
        __DEV__: 'true',
        'globalThis.fetch': 'fetch',
        'globalThis.WebSocket': 'WebSocket',
      },
    },
    output: { sourcemap: true, codeSplitting: false, ...output },
    logLevel: 'warn',
  });
}

/** Node runs the code of these folders as it stands; in a bundle it would not find its own files. */
const outside: Plugin = {
  name: 'outside',
  async resolveId(name, importer, options) {
    const found = importer && (await this.resolve(name, importer, options));
    const isOutside =
      found && /^(dev-backend|e2e|scripts|test)\b/.test(path.relative(REPOSITORY, found.id));
    return isOutside ? { id: pathToFileURL(found.id).href, external: true } : null;
  },
};
