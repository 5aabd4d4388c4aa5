import type { Approval } from '../types/approval.ts'
import type { Task } from '../types/task.ts'
import { needsNoAnswer } from './calls/judgeCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { rootOrigin } from './family.ts'
import { requeue } from './lifecycle.ts'

/** Other tasks may wait for no more than what the user has just allowed. */
export function goOnWhereAllowed(
  engine: EngineContext,
  isMeant: (approval: Approval, task: Task) => boolean = ({ grantTargets }) => grantTargets.length > 0,
): void {
  for (const approval of engine.store.listApprovals({ states: ['pending'] })) {
    const task = engine.mustTask(approval.taskId)
    if (task.state === 'awaiting_approval' && isMeant(approval, task) && needsNoAnswer(engine, approval))
      requeue(engine, task)
  }
}

/** Lets runs of a schedule go on that wait for no more than what the user has just allowed for every run. */
export function goOnInRuns(engine: EngineContext, scheduleId: string): void {
  goOnWhereAllowed(engine, (_, task) => {
    const origin = rootOrigin(engine, task)
    return origin.kind === 'schedule' && origin.scheduleId === scheduleId
  })
}
