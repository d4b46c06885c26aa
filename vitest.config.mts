import path from 'node:path';
import { defineConfig } from 'vitest/config';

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
    include: ['{src,dev-backend,supabase,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['./test/globalSetup.ts'],
    setupFiles: ['./test/setup.ts'],
    server: { deps: { inline: [/react-native/, /expo/, /@legendapp/] } },
  },
});
