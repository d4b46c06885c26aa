import { BaseSequencer, type TestSpecification } from 'vitest/node';

const isTour = ({ moduleId }: TestSpecification) => moduleId.includes('/e2e/screens/');

/** Large files start first. The tours are small and long, and a run would end waiting for them. */
export class ToursFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const sorted = await super.sort(files);
    return [...sorted.filter(isTour), ...sorted.filter((file) => !isTour(file))];
  }
}
