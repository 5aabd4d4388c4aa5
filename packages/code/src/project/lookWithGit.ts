import { type GitResult, type GitRules, git } from './runGit.ts'

/**
 * Runs git for a look that nobody asked for, as when a project is opened. An unpacked download can name programs in its
 * own settings, as filters for its files or to fetch what it lacks, and none of them runs here.
 */
export async function lookWithGit(folder: string, args: readonly string[]): Promise<GitResult> {
  const listed = await git(folder, ['config', '--list', '--show-scope', '--null'])
  if (!listed.ok) return listed
  return git(folder, args, { settings: withoutOwnFilters(listed.out), mayAskServers: false })
}

/** The filters that the repository defines or changes become what the user has under that name, usually nothing. */
function withoutOwnFilters(listed: string): NonNullable<GitRules['settings']> {
  const parts = listed.split('\0')
  const users = new Map<string, string>()
  const own = new Set<string>()
  for (let at = 0; at + 1 < parts.length; at += 2) {
    const [scope, entry = ''] = parts.slice(at, at + 2)
    const [name = '', ...value] = entry.split('\n')
    if (!/^filter\..*\.(?:clean|process|required)$/.test(name)) continue
    if (scope === 'local' || scope === 'worktree') own.add(name)
    else users.set(name, value.join('\n'))
  }
  return [...own].map(name => [name, users.get(name) ?? (name.endsWith('.required') ? 'false' : '')])
}
