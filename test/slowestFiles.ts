/*
 * Adds up the collect, setup and run durations of each module, sorts the sums in descending order
 * and prints the first ten in seconds.
 */
import type { Reporter, TestModule } from 'vitest/node';

/** Ends the report of a whole run with the files that took longest. */
export default class SlowestFiles implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]) {
    // With ten files or fewer, the list would merely name every file, so nothing is printed.
    if (modules.length <= 10) return;
    const files = modules.map((module) => {
      const { collectDuration, duration, setupDuration } = module.diagnostic();
      return {
        name: module.relativeModuleId,
        seconds: (collectDuration + setupDuration + duration) / 1000,
      };
    });
    const slowest = files.sort((a, b) => b.seconds - a.seconds).slice(0, 10);
    console.log('\nSlowest files');
    for (const { name, seconds } of slowest)
      console.log(`${seconds.toFixed(1).padStart(7)} s  ${name}`);
  }
}
