import { lookAtProject, stageInProject } from './lookAtProject.ts'

/** What the next commit would take of a file: its mode and the name of its text, or null when it takes the file away. */
type StagedText = string | null

/** By path, the files that the next commit would change. */
export type StagedChanges = ReadonlyMap<
  string,
  { readonly committed: StagedText; readonly staged: StagedText }
>

export async function stagedChanges(folder: string): Promise<StagedChanges> {
  const options = ['--cached', '--raw', '-z', '--no-renames', '--no-abbrev']
  const { out } = await lookAtProject(folder, ['diff', ...options])
  return new Map(
    Array.from(out.matchAll(ENTRY), ([, oldMode, mode, old, name, path = '']) => {
      return [path, { committed: textOf(oldMode, old), staged: textOf(mode, name) }]
    }),
  )
}

const ENTRY = /:(\d+) (\d+) (\w+) (\w+) [A-Z]\d*\0([^\0]+)\0/g

function textOf(mode: string | undefined, name: string | undefined): StagedText {
  return Number(mode) === 0 ? null : `${mode} ${name}`
}

/** Has the next commit take of a file what it would have taken before. The file itself stays as it is. */
export async function restoreStaged(folder: string, path: string, before: StagedChanges): Promise<void> {
  const now = (await stagedChanges(folder)).get(path)
  // What was committed meanwhile stays so.
  if (!now) return
  const { staged } = before.get(path) ?? { staged: now.committed }
  if (staged === now.staged) return
  const nothing = now.staged?.replace(/\w/g, '0')
  const entry = `${staged ?? nothing}\t${path}\0`
  const { ok, err } = await stageInProject(folder, entry)
  if (!ok) throw new Error(err.trim() || `Git could not take back what was staged of ${path}.`)
}
