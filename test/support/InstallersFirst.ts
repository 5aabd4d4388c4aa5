import { BaseSequencer, type TestSpecification } from 'vitest/node'

/** New files run by their size, which doesn't tell that installing takes minutes. What begins last would end long after the rest. */
export class InstallersFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files)
    const installs = ({ moduleId }: TestSpecification) => moduleId.includes('/test/installers/')
    return [...sorted.filter(installs), ...sorted.filter(file => !installs(file))]
  }
}
