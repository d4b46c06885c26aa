/*
 * Sets up Vitest to run React Native code on its web build, in two projects. Both take the root's
 * aliases and file resolution through `extends: true`, then add their own globs and timeouts. The
 * lower `groupOrder` goes first, so "logic" finishes before "browser" starts.
 */
import path from 'node:path';
import { defineConfig } from 'vitest/config';
import { ToursFirst } from './test/toursFirst.ts';

export default defineConfig({
  define: { __DEV__: 'true' },
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      {
        find: '@react-native/assets-registry/registry',
        replacement: 'react-native-web/dist/modules/AssetRegistry',
      },
      { find: '@', replacement: path.resolve('src') },
    ],
    mainFields: ['browser', 'module', 'main'],
    extensions: [
      '.node.ts',
      '.web.tsx',
      '.web.ts',
      '.web.js',
      '.tsx',
      '.ts',
      '.mjs',
      '.js',
      '.json',
    ],
  },
  test: {
    globalSetup: './test/globalSetup.ts',
    reporters: ['minimal', './test/progress.ts', './test/slowestFiles.ts'],
    sequence: { sequencer: ToursFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'logic',
          include: ['{src,bots,dev-backend,supabase,plugins,test}/**/*.test.{ts,tsx}'],
          setupFiles: ['./test/setup.ts'],
          server: { deps: { inline: [/react-native/, /expo/, /@legendapp/] } },
          // Long enough for a busy machine. Tests that hang still fail.
          testTimeout: 120_000,
          expect: { poll: { timeout: 15_000 } },
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['e2e/**/*.test.ts'],
          testTimeout: 240_000,
          expect: { poll: { timeout: 20_000 } },
          maxWorkers: 4,
          setupFiles: ['./test/setup.ts'],
          // Runs after all other tests, so that they don't slow each other down.
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
