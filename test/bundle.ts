import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { build, type OutputOptions, type Plugin } from 'rolldown';

export const REPOSITORY = path.resolve(import.meta.dirname, '..');

/**
 * The globals that each device has for itself. They are the parameters of the function that
 * contains the bundled app.
 */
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

/** Bundles what tests use of the app as one function. Each call starts a new run on a device. */
export const bundleApp = (file: string) =>
  bundle('test/app.ts', {
    file,
    format: 'cjs',
    banner: `'use strict'; module.exports = function ({ ${OWN} }, exports) {`,
    footer: 'return exports; };',
  });

/** Bundles a benchmark with the parts of the app that it uses. */
export async function bundleBench(input: string, file: string): Promise<string> {
  await bundle(input, { file, format: 'esm' }, [outside]);
  return file;
}

/** Returns the code of a bot's program, bundled with the parts of the app that it uses. */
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
    // These packages have no state, so all devices can share them.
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

/** Lets each source file find the files beside it, instead of files beside the bundle. */
const ownPlace: Plugin = {
  name: 'own place',
  transform(code, id) {
    if (!code.includes('import.meta')) return null;
    const place = { url: pathToFileURL(id).href, filename: id, dirname: path.dirname(id) };
    const answer = `function ownPlace() { return ${JSON.stringify(place)}; }`;
    return { code: `${code}\n${answer}`, map: null };
  },
};

/** Keeps these folders out of the bundle, where their code would not find its own files. */
const outside: Plugin = {
  name: 'outside',
  async resolveId(name, importer, options) {
    const found = importer && (await this.resolve(name, importer, options));
    const isOutside =
      found && /^(dev-backend|e2e|scripts|test)\b/.test(path.relative(REPOSITORY, found.id));
    return isOutside ? { id: pathToFileURL(found.id).href, external: true } : null;
  },
};
