import type { Workspace } from '../files/Workspace.ts'
import type { KnownFiles } from './KnownFiles.ts'

/** Those that the model knows otherwise and isn't shown now: it has to read them again. */
export async function changedFiles(
  workspace: Workspace,
  known: KnownFiles,
  shown: readonly string[],
): Promise<readonly string[]> {
  const others = known.paths.filter(path => !shown.includes(path))
  const changed = await Promise.all(
    others.map(async path => {
      const { version } = known.at(path) ?? {}
      const file = await workspace.read(path).catch(() => undefined)
      if (version === (file?.version ?? null)) return []
      known.forget(path)
      return [path]
    }),
  )
  return changed.flat()
}

export function tellChanged(changed: readonly string[]): readonly string[] {
  return changed.length > 0 ? [`Changed or taken back since you last saw them: ${changed.join(', ')}.`] : []
}
