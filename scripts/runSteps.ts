import { spawnSync } from 'node:child_process';

/** Runs commands one after another, each under its name, and ends the program when one fails. */
export function runSteps(steps: Record<string, string>, settings: Record<string, string> = {}) {
  const env = { ...process.env, CI: '1', EXPO_OFFLINE: '1', ...settings };
  for (const [name, command] of Object.entries(steps)) {
    console.log(`\n${name}`);
    const { status } = spawnSync(command, { shell: true, stdio: 'inherit', env });
    if (status !== 0) {
      console.error(`\nFailed: ${name}`);
      process.exit(1);
    }
  }
}
