import { REDACTED } from '@velmora/ground'
import type { HiddenBefore } from '../../tools/contract.ts'
import type { Task } from '../../types/task.ts'
import type { EngineContext } from '../EngineContext.ts'

/** What was hidden from all agents of a task's conversation, also before a restart: they tell each other what they read. */
export function hiddenBefore({ store, registry }: EngineContext, { rootId }: Task): HiddenBefore {
  const files = new Map<string, Set<string>>()
  const texts: string[] = []
  const roots = [rootId, ...store.listTasksBefore(rootId).map(({ id }) => id)]
  for (const { id } of roots.flatMap(root => store.listTaskSummaries({ rootId: root }))) {
    for (const { tool, text, path, version } of store.listResultsWith(id, REDACTED)) {
      if (tool === 'files_read' && path !== null) {
        const versions = files.get(path) ?? new Set()
        files.set(path, version === null ? versions : versions.add(version))
      }
      const { category, readOnly } = registry.resolve(tool)?.tool ?? {}
      if (category !== 'browser' && (category !== 'files' || readOnly)) texts.push(text)
    }
  }
  return { files, hasLine: line => texts.some(text => text.includes(line.trim())) }
}
