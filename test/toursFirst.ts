import { BaseSequencer, type TestSpecification } from 'vitest/node';

const isTour = ({ moduleId }: TestSpecification) => moduleId.includes('/e2e/screens/');

/**
 * Starts large files first, but the tours before them. The tours are small files that take long, so
 * the run would otherwise wait for them at its end.
 */
export class ToursFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    return [...sorted.filter(isTour), ...sorted.filter((file) => !isTour(file))];
  }
}
