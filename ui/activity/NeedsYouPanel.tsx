import { stuckTasks } from '../../src/shared/stuckTasks.ts'
import { EmptyState } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { cleanTitle } from '../text/index.ts'
import { ApprovalCard } from './ApprovalCard.tsx'
import { QuestionCard } from './QuestionCard.tsx'
import { TaskCard } from './TaskCard.tsx'

/** Everything that waits for the user, the approvals first. */
export function NeedsYouPanel() {
  const { approvals, questions, tasks } = useAppStore()
  const stuck = stuckTasks(tasks, [...approvals, ...questions])
  if (approvals.length + questions.length + stuck.length === 0) {
    return (
      <EmptyState title="Nothing needs you right now.">
        When a task wants to do something consequential, or has a question, it waits here.
      </EmptyState>
    )
  }
  return (
    <div className="decisions">
      {approvals.map((approval, index) => {
        // Only top-level tasks are listed, so that a delegated one has no name here.
        const task = tasks.find(({ id }) => id === approval.taskId)
        return (
          <ApprovalCard
            key={approval.id}
            approval={approval}
            first={index === 0}
            paused={task?.state === 'paused'}
            taskTitle={task ? cleanTitle(task.title) : 'a task'}
            onOpenTask={() => appStore.go({ view: 'task', taskId: approval.taskId })}
          />
        )
      })}
      {questions.map((question, index) => (
        <QuestionCard
          key={question.toolCallId}
          question={question}
          first={approvals.length + index === 0}
          showTask
          onOpenTask={() => appStore.go({ view: 'task', taskId: question.taskId })}
        />
      ))}
      {stuck.map((task, index) => (
        <TaskCard key={task.id} task={task} first={approvals.length + questions.length + index === 0} />
      ))}
    </div>
  )
}
