import { stat } from 'node:fs/promises'
import { ifPresent, systemPath } from '@velmora/ground'
import { gitEnvironment } from './environment.ts'
import type { Repository } from './Repository.ts'
import { runGit } from './runGit.ts'
import { type Git, type GitSetting, settingFrom, settingsIn } from './settings.ts'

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
async function settingsForLfs({ own, tree }: Repository, git: Git): Promise<readonly GitSetting[]> {
  const file = tree === undefined ? undefined : systemPath().join(tree, FILE)
  if (file !== undefined && (await ifPresent(stat(file)))) return (await settingsIn(file, git)) ?? []
  const env = { ...gitEnvironment(git.env), GIT_DIR: own, GIT_NO_LAZY_FETCH: '1' }
  for (const version of [':', 'HEAD:']) {
    // Git reads its list of files for this, and would start what the project names to watch them.
    const args = ['-c', 'core.fsmonitor=false', 'config', `--blob=${version}${FILE}`, '--list', '-z']
    const { ok, out } = await runGit({ ...git, args, cwd: own, env })
    if (ok) return out.split('\0').filter(Boolean).map(settingFrom)
  }
  return []
}
