import { stat } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'
import { lookInto } from './lookWithGit.ts'
import type { Repository } from './Repository.ts'
import { type Git, type GitSetting, settingsIn, settingsInText } from './settings.ts'

/** Git LFS reads it among the project's files, so it comes with every clone. */
const FILE = '.lfsconfig'

/**
 * Where the large files go and come from, wherever that isn't the server of the remote. It can be another one, of which
 * git itself knows nothing.
 */
export async function lfsServersOf(
  repository: Repository | undefined,
  settings: readonly GitSetting[],
  git: Git,
): Promise<readonly string[]> {
  const all = [...(repository ? await settingsForLfs(repository, git) : []), ...settings]
  return [...new Set(all.filter(({ name }) => IS_SERVER.test(name)).map(({ value }) => value))]
}

const IS_SERVER = /^(?:lfs\.(?:push)?url|remote\..*\.lfs(?:push)?url)$/s

/** Where the file isn't there, the version that is committed next counts, and then the last one. */
async function settingsForLfs(repository: Repository, git: Git): Promise<readonly GitSetting[]> {
  const { common, tree } = repository
  const file = tree === undefined ? undefined : systemPath().join(tree, FILE)
  if (file !== undefined && (await ifPresent(stat(file)))) return (await settingsIn(file, git)) ?? []
  for (const version of [':', 'HEAD:']) {
    const { ok, out } = await lookInto(repository, tree ?? common, ['show', `${version}${FILE}`], git)
    if (ok) return (await settingsInText(out, git)) ?? []
  }
  return []
}
