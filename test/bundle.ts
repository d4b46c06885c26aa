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

/** The code of a bot's program, with the parts of the app that it uses. */
export const bundleProgram = (input: string): Promise<string> =>
  bundle(input, { format: 'esm', sourcemap: 'inline' });

/** Bundles a file for Node, with the same files of `platform/` that the tests load. */
async function bundle(input: string, output: OutputOptions, plugins: Plugin[] = []) {
  const built = await build({
    input,
    plugins: [ownPlace, ...plugins],
    write: output.file !== undefined,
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
        'import.meta': 'ownPlace()',
      },
    },
    output: { sourcemap: true, codeSplitting: false, ...output },
    logLevel: 'warn',
  });
  return built.output[0].code;
}

/** Each file finds what lies beside it, and not beside the bundle. */
const ownPlace: Plugin = {
  name: 'own place',
  transform(code, id) {
    if (!code.includes('import.meta')) return null;
    const place = { url: pathToFileURL(id).href, filename: id, dirname: path.dirname(id) };
    const answer = `function ownPlace() { return ${JSON.stringify(place)}; }`;
    return { code: `${code}\n${answer}`, map: null };
  },
};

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
