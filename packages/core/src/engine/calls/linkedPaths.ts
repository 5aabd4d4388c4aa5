import { plainLine, realpathEffective, shareBehind } from '@velmora/ground'
import { asOnDisk } from '../../tools/builtin/files/asOnDisk.ts'
import type { Approval, ApprovalDetail } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'
import { leadsHome } from '../ownPlace.ts'

/**
 * Adds to an open request where links take its paths: a folder that somebody gave the user can hold a link to the
 * user's own keys. Nothing waits for the disk, because a path on the network may take for ever to answer.
 */
export async function showWhereLinksLead(
  engine: EngineContext,
  { id, action, details = [], grantTargets }: Approval,
): Promise<void> {
  const paths = action.targets.filter(({ kind }) => kind === 'path').map(({ value }) => value)
  const notes = (await Promise.all(paths.map(path => linkNote(path, details)))).flat()
  const opensTooMuch = grantTargets.length > 0 && (await leadsHome(action))
  if ((notes.length === 0 && !opensTooMuch) || !engine.started) return
  const open = engine.store.getApproval(id)
  if (open?.state !== 'pending') return
  const approval = engine.store.updateApproval(id, {
    preview: [open.preview, ...notes].join('\n'),
    ...(opensTooMuch && { grantTargets: [] }),
  })
  engine.emit({ type: 'approval.updated', approval })
}

/** Nothing where the tool has told it. */
async function linkNote(path: string, told: readonly ApprovalDetail[]): Promise<string[]> {
  // Nobody has approved yet that a share is looked at.
  const share = await shareBehind(path)
  const found = share === undefined ? await asOnDisk(path) : path
  const place = share ?? (await realpathEffective(found))
  const isTold = told.some(({ value }) => value === place)
  return place && place !== found && !isTold ? [`Note: ${plainLine(path)} leads to ${plainLine(place)}`] : []
}
