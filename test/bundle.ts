import path from 'node:path';
import { build, type OutputOptions } from 'rolldown';

export const REPOSITORY = path.resolve(import.meta.dirname, '..');

/** What each device has for itself: the parameters of the function that is the bundled app. */
export const OWN = [
  'thisDevice',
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

/** Bundles a file for Node, with the same files of `platform/` that the tests load. */
export async function bundle(input: string, output: OutputOptions) {
  await build({
    input,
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
