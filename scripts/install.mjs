// Runs on whatever Node.js the machine has, before anything is installed.
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Installs the packages when they are missing or others than the lock file asks for. */
export function installPackages() {
  if (isInstalled()) return;
  console.log('Installing packages. This takes a minute the first time.');
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm';
  const options = {
    cwd: root,
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: npm.endsWith('.cmd'),
  };
  const { status } = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], options);
  if (status !== 0) process.exit(status ?? 1);
}

/** Goes on in a script of the project, under the Node.js that the project brings. */
export function runScript(script) {
  const node = path.join(root, 'node_modules/node/bin/node');
  const commands = path.join(root, 'node_modules/.bin');
  const program = spawn(node, [path.join(root, script), ...process.argv.slice(2)], {
    cwd: root,
    env: { ...process.env, PATH: `${commands}${path.delimiter}${process.env.PATH}` },
    stdio: 'inherit',
  });
  // Ctrl+C reaches the program by itself; this process only waits for its end.
  process.on('SIGINT', () => {});
  process.on('SIGTERM', () => program.kill('SIGTERM'));
  // When npm is told to end, only the shell between it and this process hears of it.
  const parent = process.ppid;
  if (process.env.npm_lifecycle_event)
    setInterval(() => process.ppid === parent || program.kill('SIGTERM'), 500);
  program.on('exit', (code) => process.exit(code ?? 1));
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
