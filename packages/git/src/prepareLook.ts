import { systemPath } from '@velmora/ground'
import { environmentToLook } from './environment.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { lookFolderOf } from './lookFolder.ts'
import { lookIndexOf } from './lookIndex.ts'
import type { Repository } from './Repository.ts'
import type { GitRun } from './runGit.ts'
import type { Git } from './settings.ts'

/** Git then sees nothing of a repository but its versions and files, and asks no server for others. */
export async function prepareLook(
  line: GitLine,
  cwd: string,
  repository: Repository,
  git: Git,
): Promise<GitRun> {
  const { command, rest } = line
  const { own, common, tree } = repository
  const { join } = systemPath()
  const folder = await lookFolderOf(repository, git)
  const settings = valuesOf(line, '-c').flatMap(setting => ['-c', setting])
  // Else it would start itself in the repositories inside, with their settings.
  const outer = command === 'status' || command === 'diff' ? ['--ignore-submodules=dirty'] : []
  const env = {
    ...environmentToLook(git.env),
    GIT_DIR: own,
    GIT_COMMON_DIR: folder,
    GIT_INDEX_FILE: await lookIndexOf(repository, folder),
    // What git notes while it looks goes there, too.
    GIT_OBJECT_DIRECTORY: join(folder, 'objects'),
    GIT_ALTERNATE_OBJECT_DIRECTORIES: `"${join(common, 'objects').replace(/["\\]/g, '\\$&')}"`,
    ...(tree === undefined ? { GIT_IMPLICIT_WORK_TREE: '0' } : { GIT_WORK_TREE: tree }),
  }
  return { file: git.file, args: [...settings, command, ...outer, ...rest], cwd, env }
}
