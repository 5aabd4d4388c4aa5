import { defaultRedactor } from '@velmora/ground'
import type { Workspace } from '../files/Workspace.ts'
import { gitStatus } from '../project/git.ts'
import { lookAtProject } from '../project/lookAtProject.ts'
import { clip3 } from './clip.ts'

const MIN_SHARE = 400
const MAX_NEW_FILES = 50

/** What has changed since the last commit, in about that many characters: each file gets its share. */
export async function uncommittedChanges(workspace: Workspace, room: number): Promise<string> {
  const { root } = workspace
  const { changes = [] } = (await gitStatus(root)) ?? {}
  const diff = await lookAtProject(root, ['diff', 'HEAD', '--no-ext-diff', '--no-textconv'])
  // Git shows nothing of a file that it doesn't keep yet.
  const isNew = ({ status }: { readonly status: string }) => status === 'untracked' || !diff.ok
  const made = changes
    .filter(isNew)
    .slice(0, MAX_NEW_FILES)
    .map(async ({ path }) => `New file ${path}:\n${(await workspace.readText(path)) ?? '(not text)'}`)
  const all = [...diff.out.split(/^(?=diff --git )/m), ...(await Promise.all(made))].filter(Boolean)
  // No message needs a secret, and half of one would no longer be recognised.
  const parts = await Promise.all(all.map(part => defaultRedactor.redactLong(part, 'model')))
  const share = Math.max(MIN_SHARE, Math.floor(room / Math.max(1, parts.length)))
  const list = changes.map(({ path, status }) => `${status}: ${path}`).join('\n')
  return clip3([clip3(list, room), ...parts.map(part => clip3(part, share))].join('\n\n'), room)
}
