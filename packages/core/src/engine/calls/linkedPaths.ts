import { plainLine } from '@velmora/ground'
import { realpathEffective } from '../../tools/builtin/files/realPath.ts'
import type { Approval } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'

/**
 * Adds to an open request where links take its paths: a folder that somebody gave the user can hold a link to the
 * user's own keys. Nothing waits for the disk, because a path on the network may take for ever to answer.
 */
export async function showWhereLinksLead(engine: EngineContext, { id, action }: Approval): Promise<void> {
  const paths = action.targets.filter(({ kind }) => kind === 'path').map(({ value }) => value)
  const places = await Promise.all(paths.map(realpathEffective))
  const notes = paths.flatMap((path, index) => {
    const place = places[index]
    return place && place !== path ? [`Note: ${plainLine(path)} leads to ${plainLine(place)}`] : []
  })
  if (notes.length === 0 || !engine.started) return
  const open = engine.store.getApproval(id)
  if (open?.state !== 'pending') return
  const approval = engine.store.updateApproval(id, { preview: [open.preview, ...notes].join('\n') })
  engine.emit({ type: 'approval.updated', approval })
}
