import { realpath } from 'node:fs/promises'
import { isWithin, messageOf, systemPath } from '@velmora/ground'
import { gitEnvironment } from './environment.ts'
import { folderOf, type GitLine, gitLine, isLook, isVersion } from './gitLine.ts'
import { judgeChange } from './judgeChange.ts'
import { lookFolderOf } from './lookFolder.ts'
import { lookIndexOf } from './lookIndex.ts'
import type { GitCommand, PreparedGit } from './PreparedGit.ts'
import { findRepository, isPartial, type Repository } from './Repository.ts'
import { readFiles } from './readFiles.ts'
import { refusalOfAny } from './refusalOfAny.ts'
import type { GitRun } from './runGit.ts'
import type { Git } from './settings.ts'

/**
 * The one way into git. A repository can name programs in its settings, hooks and state, and git runs them behind a
 * harmless command. So a look gets none of them, and everything else waits for an answer unless all that the repository
 * brings along is known to be harmless. Until then git only says which repository it would use, and reads settings.
 */
export async function prepareGit(command: GitCommand): Promise<PreparedGit> {
  try {
    return await prepare(command)
  } catch (error) {
    command.signal?.throwIfAborted()
    return { ok: false, error: `Nothing was run, because the repository can't be read: ${messageOf(error)}` }
  }
}

async function prepare(command: GitCommand): Promise<PreparedGit> {
  const { file, args, cwd, env, signal, refusalOf } = command
  const line = gitLine(args)
  if (isVersion(line))
    return { ok: true, toRun: async () => ({ file, args, cwd, env: gitEnvironment(env) }), addresses: [] }
  const folder = folderOf(line, cwd)
  const refusal = folder === cwd ? undefined : await refusalOf(folder)
  if (refusal) return { ok: false, error: refusal }
  const git = { file, env }
  const found = await findRepository({ ...git, cwd: folder }, signal)
  if (found.kind === 'unusable') return { ok: false, error: `Nothing was run. ${found.reason}` }
  const repository = found.kind === 'found' ? found.repository : undefined
  if (!repository) return judgeChange(command, line, folder, repository)
  const onlyLooks = isLook(line) && (await staysInside(line, folder, repository))
  const refused = await refusalOfAny(repository, refusalOf, git, { isLook: onlyLooks })
  if (refused?.isElsewhere)
    return {
      ok: false,
      error: `The repository of this folder is elsewhere. ${refused.reason}`,
      isElsewhere: true,
    }
  if (refused) return { ok: false, error: `Nothing was run. ${refused.reason}` }
  if (!onlyLooks) return judgeChange(command, line, folder, repository)
  return {
    ok: true,
    toRun: () => prepareLook([line.command, ...line.rest], folder, repository, git),
    addresses: [],
    look: { lacksVersions: await isPartial(repository, git) },
  }
}

/** Git would also show files that lie elsewhere: of two paths both, and what is in a linked folder. */
async function staysInside(
  line: GitLine,
  folder: string,
  { common, tree = common }: Repository,
): Promise<boolean> {
  const real = await realpath(folder)
  const paths = line.rest.filter(arg => !arg.startsWith('-')).map(arg => systemPath().resolve(real, arg))
  return [...paths, ...(await readFiles(line, real))].every(place => isWithin(place, tree))
}

/** Git then sees nothing of a repository but its versions and files, and asks no server for others. */
export async function prepareLook(
  [command = '', ...rest]: readonly string[],
  cwd: string,
  repository: Repository,
  git: Git,
): Promise<GitRun> {
  const { own, common, tree } = repository
  const { join } = systemPath()
  const folder = await lookFolderOf(repository, git)
  // Else it would start itself in the repositories inside, with their settings.
  const outer = command === 'status' || command === 'diff' ? ['--ignore-submodules=dirty'] : []
  const env = {
    ...gitEnvironment(git.env),
    GIT_DIR: own,
    GIT_COMMON_DIR: folder,
    GIT_INDEX_FILE: await lookIndexOf(repository, folder),
    // What git notes while it looks goes there, too.
    GIT_OBJECT_DIRECTORY: join(folder, 'objects'),
    GIT_ALTERNATE_OBJECT_DIRECTORIES: `"${join(common, 'objects').replace(/["\\]/g, '\\$&')}"`,
    ...(tree === undefined ? { GIT_IMPLICIT_WORK_TREE: '0' } : { GIT_WORK_TREE: tree }),
    GIT_NO_LAZY_FETCH: '1',
    GIT_ALLOW_PROTOCOL: 'none',
  }
  return { file: git.file, args: [command, ...outer, ...rest], cwd, env }
}
