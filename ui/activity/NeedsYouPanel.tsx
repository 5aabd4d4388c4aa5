import { EmptyState } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { cleanTitle } from '../text/index.ts'
import { ApprovalCard } from './ApprovalCard.tsx'
import { QuestionCard } from './QuestionCard.tsx'

/** Everything that waits for the user, the approvals first. */
export function NeedsYouPanel() {
  const { approvals, questions, tasks } = useAppStore()
  if (approvals.length + questions.length === 0) {
    return (
      <EmptyState title="Nothing needs you right now.">
        When a task wants to do something consequential, or has a question, it waits here.
      </EmptyState>
    )
  }
  // Only top-level tasks are listed, so that a delegated one has no name here.
  const titleOf = (taskId: string) => {
    const task = tasks.find(({ id }) => id === taskId)
    return task ? cleanTitle(task.title) : 'a task'
  }
  return (
    <div className="decisions">
      {approvals.map(approval => (
        <ApprovalCard
          key={approval.id}
          approval={approval}
          taskTitle={titleOf(approval.taskId)}
          onOpenTask={() => appStore.go({ view: 'task', taskId: approval.taskId })}
        />
      ))}
      {questions.map(question => (
        <QuestionCard
          key={question.toolCallId}
          question={question}
          showTask
          onOpenTask={() => appStore.go({ view: 'task', taskId: question.taskId })}
        />
      ))}
    </div>
  )
}
