// Writes biome.imports.json: the linter's rules for which folder may import from which.
import { readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';

const ROOT = path.resolve(import.meta.dirname, '..');

/** Folders of `src/`. Each may import from the folders in its own row and in the rows below. */
const FOLDERS = [
  ['routes'],
  ['shell'],
  ['spaces', 'chat'],
  ['groups', 'calls', 'stories', 'extensions', 'contacts', 'devices', 'backup'],
  ['messages', 'media'],
  ['core', 'ui'],
  ['theme', 'i18n'],
  ['platform'],
];

/** The same for `src/spaces/`. All other folders there are screens, which may import each other. */
const BELOW_SCREENS = ['kit', 'state', 'backend', 'model'];

const DEVICE = {
  group: [
    'expo-*',
    '!expo-router',
    '!expo-router/*',
    '!expo-status-bar',
    '@sqlite.org/*',
    'halu-sodium',
    'libsodium-*',
  ],
  message: 'Only src/platform talks to the device.',
};
const DIALOGS = {
  'react-native': {
    importNames: ['Alert', 'Modal'],
    message: 'It would open over the app lock: use ui/Modal or ui/dialogs.',
  },
};

const foldersIn = (folder: string) =>
  readdirSync(path.join(ROOT, folder), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name);

const missing = foldersIn('src').filter((folder) => !FOLDERS.flat().includes(folder));
if (missing.length > 0)
  throw new Error(`Add src/${missing[0]} to the order of folders in scripts/writeImportRules.ts.`);

/** The linter uses only the last block that matches a file, so each block has all rules. */
function block(includes: string[], above: string[]) {
  const order = {
    group: above,
    message: 'Imports point down the list of folders in docs/architecture.md.',
  };
  const isPlatform = includes[0] === 'src/platform/**';
  const options = {
    patterns: [...(above.length > 0 ? [order] : []), ...(isPlatform ? [] : [DEVICE])],
    ...(isPlatform ? {} : { paths: DIALOGS }),
  };
  return {
    includes,
    linter: { rules: { style: { noRestrictedImports: { level: 'error', options } } } },
  };
}

const rowsAbove = (row: number) =>
  FOLDERS.slice(0, row)
    .flat()
    .flatMap((folder) => [`@/${folder}/**`, `**/../${folder}/**`]);

const screens = foldersIn('src/spaces').filter((folder) => !BELOW_SCREENS.includes(folder));
const inSpaces = BELOW_SCREENS.flatMap((folder, index) =>
  // A relative import leads elsewhere from a deeper folder, so each depth has its own patterns.
  [1, 2, 3].map((depth) => {
    const files = `src/spaces/${folder}/${'*/'.repeat(depth - 1)}*`;
    const exceptions = ['!**/*.test.*', '!**/*.fixture.*', '!src/spaces/backend/scenarios/**'];
    const above = [...screens, ...BELOW_SCREENS.slice(0, index)];
    return block(
      [files, ...exceptions],
      [
        ...rowsAbove(FOLDERS.findIndex((row) => row.includes('spaces'))),
        ...above.flatMap((name) => [`@/spaces/${name}/**`, `${'../'.repeat(depth)}${name}/**`]),
      ],
    );
  }),
);

const overrides = [
  ...FOLDERS.map((row, index) =>
    block(
      row.map((folder) => `src/${folder}/**`),
      rowsAbove(index),
    ),
  ),
  ...inSpaces,
];
writeFileSync(path.join(ROOT, 'biome.imports.json'), JSON.stringify({ overrides }, null, 2));
