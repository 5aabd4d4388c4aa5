import type { OfferedFolder, OpenedTarget } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'
import { rootOrigin } from '../family.ts'
import { type JudgedCall, needsOnlyFolder } from './judgeCall.ts'
import { isPrivate, sharedFolder } from './sharedFolder.ts'

/** The folder that the user can allow in place of one file after the other. */
export function offeredFolder(
  engine: EngineContext,
  judged: JudgedCall,
  targets: readonly OpenedTarget[],
): OfferedFolder | undefined {
  const { action, grants } = judged
  const { createsIn } = action
  const isOffered =
    createsIn !== undefined &&
    !isPrivate(createsIn) &&
    // Whoever allows something for all runs does so on the schedule's card.
    rootOrigin(engine, judged.task).kind !== 'schedule' &&
    hasCreatedIn(engine, judged.task.id, createsIn) &&
    needsOnlyFolder(engine, judged, createsIn)
  return isOffered
    ? { kind: 'path', value: createsIn, forNewTexts: true }
    : sharedFolder(action, targets, grants)
}

/** Whether the user has allowed such a file in this conversation already: one is no reason to offer more. */
function hasCreatedIn({ store }: EngineContext, taskId: string, folder: string): boolean {
  const tasks = [...store.listTasksBefore(taskId).map(({ id }) => id), taskId]
  return tasks.some(id =>
    store
      .listApprovals({ states: ['approved'], taskId: id })
      .some(({ action }) => action.createsIn === folder),
  )
}
