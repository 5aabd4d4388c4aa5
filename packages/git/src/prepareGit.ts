import { realpath } from 'node:fs/promises'
import { isWithin, messageOf, systemPath } from '@velmora/ground'
import { droppedFiles } from './droppedFiles.ts'
import { environmentToLook, gitEnvironment } from './environment.ts'
import { folderOf, type GitLine, gitLine, isVersion } from './gitLine.ts'
import { judgeChange } from './judgeChange.ts'
import { lookInto } from './lookWithGit.ts'
import type { GitCommand, PreparedGit } from './PreparedGit.ts'
import { prepareLook } from './prepareLook.ts'
import { findRepository, isPartial, type Repository } from './Repository.ts'
import { readFiles } from './readFiles.ts'
import { refusalOfAny } from './refusalOfAny.ts'
import { refusalOfSecrets } from './refusalOfSecrets.ts'
import type { Git } from './settings.ts'
import { isInclude, settingsFilesOf } from './settingsOf.ts'
import { isLook, placesIn, type Use, useOf } from './useOf.ts'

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
  const secrets = await refusalOfSecrets(line, folder, repository, git)
  if (secrets) return { ok: false, error: secrets }
  if (!repository) return judgeChange(command, line, folder, repository)
  const use = isLook(line) ? useOf(line) : undefined
  const onlyLooks =
    use !== undefined &&
    (use.looksAtSettings
      ? await showsOwnSettings(repository, git)
      : await staysInside(use, line, folder, repository))
  const refused = await refusalOfAny(repository, refusalOf, git, { isLook: onlyLooks })
  if (refused?.isElsewhere)
    return {
      ok: false,
      error: `The repository of this folder is elsewhere. ${refused.reason}`,
      isElsewhere: true,
    }
  if (refused) return { ok: false, error: `Nothing was run. ${refused.reason}` }
  if (!onlyLooks) {
    const change = await judgeChange(command, line, folder, repository)
    const drops = change.ok && (await droppedFiles(line, folder, repository, git))
    return drops ? { ...change, drops } : change
  }
  const toRun = async () => {
    if (use.looksAtSettings) return { file, args, cwd, env: environmentToLook(env) }
    const searched = use.words === 'searched' ? await filesBehindLinks(repository, git) : []
    for (const place of searched) {
      const refusal = await refusalOf(place)
      if (refusal) throw new Error(refusal)
    }
    return prepareLook(line, folder, repository, git)
  }
  return {
    ok: true,
    toRun,
    addresses: [],
    look: { lacksVersions: await isPartial(repository, git) },
  }
}

/** Git would also show files that lie elsewhere: of two paths both, and what is in a linked folder. */
async function staysInside(
  use: Use,
  line: GitLine,
  folder: string,
  { common, tree = common }: Repository,
): Promise<boolean> {
  const real = await realpath(folder)
  const paths = placesIn(use).map(arg => systemPath().resolve(real, arg))
  return [...paths, ...(await readFiles(line, real))].every(place => isWithin(place, tree))
}

/**
 * With the repository's own settings, since git would otherwise show others. It reads files that these name, which must be
 * nothing that whoever packed them would like to see.
 */
async function showsOwnSettings(repository: Repository, git: Git): Promise<boolean> {
  const files = await settingsFilesOf(repository, git)
  return !files.some(({ settings = [] }) => settings.some(({ name }) => isInclude(name)))
}

/** Every file that "git grep" searches and that isn't the project's, but lies behind a linked folder in its place. */
async function filesBehindLinks(repository: Repository, git: Git): Promise<readonly string[]> {
  const { tree } = repository
  if (tree === undefined) return []
  // For git these are gone.
  const args = ['diff', '--name-only', '--diff-filter=D', '--no-renames', '--no-relative', '-z']
  const { ok, out, err } = await lookInto(repository, tree, args, git)
  if (!ok) throw new Error(err.trim() || 'Git could not tell which files it would search.')
  const places = out
    .split('\0')
    .filter(Boolean)
    .map(name => systemPath().join(tree, name))
  const found = places.map(place => realpath(place).catch(() => undefined))
  return (await Promise.all(found)).filter(place => place !== undefined)
}
