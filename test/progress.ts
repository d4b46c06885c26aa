import type { Reporter } from 'vitest/node';

/** Shows in a terminal how many test files have finished. */
export default class Progress implements Reporter {
  private files = 0;
  private finished = 0;

  onTestRunStart(specifications: readonly unknown[]) {
    this.files = specifications.length;
    this.finished = 0;
    this.show();
  }

  onTestModuleEnd() {
    this.finished++;
    this.show();
  }

  /** Leaves the cursor at the start of the line, so that the next output replaces the text. */
  private show() {
    if (!process.stdout.isTTY) return;
    process.stdout.write(`\x1b[K${this.finished} of ${this.files} test files have finished.\r`);
  }
}
