// Runs with any Node.js that the machine has, before the packages are installed.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Installs the packages if they are missing or differ from the lock file. */
export function installPackages() {
  requireNode();
  if (isInstalled()) return;
  console.log('Installing packages. This takes a minute the first time.');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const options = {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: npm.endsWith('.cmd'),
  };
  // By default, npm 9.2 copies our own package instead of linking it, and never finds it installed.
  const quiet = ['--no-audit', '--no-fund', '--loglevel=error'];
  const { status } = spawnSync(npm, ['ci', '--install-links=false', ...quiet], options);
  if (status !== 0) process.exit(status ?? 1);
}

/** Runs a script of the project, with the Node.js that the packages contain. */
export function runScript(script) {
  const node = path.join(root, 'node_modules/node/bin/node');
  const commands = path.join(root, 'node_modules/.bin');
  const program = spawn(node, [path.join(root, script), ...process.argv.slice(2)], {
    cwd: root,
    env: { ...process.env, PATH: `${commands}${path.delimiter}${process.env.PATH}` },
    stdio: 'inherit',
  });
  // Ctrl+C also reaches the program itself, so this process only waits for it to end.
  process.on('SIGINT', () => {});
  let isEnding = false;
  const end = () => {
    if (!isEnding) program.kill('SIGTERM');
    isEnding = true;
  };
  process.on('SIGTERM', end);
  // npm passes the signal only to the shell between it and this process. That shell then ends.
  const parent = process.ppid;
  if (process.env.npm_lifecycle_event) setInterval(() => process.ppid === parent || end(), 500);
  program.on('exit', (code) => process.exit(code ?? 1));
}

/** With an older Node.js, npm silently skips native code that the tests and bots need. */
function requireNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  console.error(`Halu needs Node.js 20.19, 22.12 or newer. This is ${process.versions.node}.`);
  process.exit(1);
}

function isInstalled() {
  const installed = path.join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installed)) return false;
  const wanted = readPackages(path.join(root, 'package-lock.json'));
  const present = readPackages(installed);
  return Object.entries(wanted).every(
    ([place, one]) => !place || one.optional || one.link || present[place]?.version === one.version,
  );
}

function readPackages(file) {
  return JSON.parse(readFileSync(file, 'utf8')).packages;
}
