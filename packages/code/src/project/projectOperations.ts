import { oneOf, record2, str } from '@velmora/ground/validate'
import type { Answers } from '../operations.ts'
import type { Runner } from '../run/Runner.ts'
import { CODE_LIMITS, PROJECT_TEMPLATES } from '../types/index.ts'
import type { OpenProject } from './OpenProject.ts'

interface Collaborators {
  readonly project: OpenProject
  readonly runner: Pick<Runner, 'killAll'>
  /** Gives nothing when the user picks none. */
  readonly pickFolder: (title: string) => Promise<string | null>
}

const NAME = /^[A-Za-z0-9][A-Za-z0-9 ._-]*$/

/** Opening, making and closing projects. */
export function projectOperations({
  project,
  runner,
  pickFolder,
}: Collaborators): Answers<
  'state' | 'openFolder' | 'openRecent' | 'openAround' | 'closeFolder' | 'newProject'
> {
  return {
    state: () => project.state(),
    async openFolder() {
      const folder = await pickFolder('Open a folder in Velmora Code')
      return folder ? project.open(folder) : project.state()
    },
    openRecent(input) {
      const { path } = record2(input, 'The folder', ['path'])
      return project.openRecent(str(path, 'The folder', { max: 2_000 }))
    },
    openAround: () => project.openAround(),
    async closeFolder() {
      await runner.killAll()
      return project.close()
    },
    newProject(input) {
      const { name, template } = record2(input, 'The project', ['name', 'template'])
      const patternHint = 'Use letters, numbers, spaces, dots, dashes and underscores.'
      return project.create(
        str(name, 'The name', { max: CODE_LIMITS.projectName, pattern: NAME, patternHint }),
        oneOf(template, 'The template', PROJECT_TEMPLATES),
      )
    },
  }
}
