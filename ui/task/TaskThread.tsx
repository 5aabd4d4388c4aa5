import { turnsIn } from '@velmora/core/types'
import { useMemo, useRef } from 'react'
import type { ApprovalView, TaskDetailView, TaskView } from '../../src/shared/bridge/index.ts'
import { ApprovalCard } from '../activity/ApprovalCard.tsx'
import { QuestionCard } from '../activity/QuestionCard.tsx'
import { Mark, type MarkState } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { BUSY_TASK_STATES, isFinishedTask } from '../text/index.ts'
import { AsksInRuns } from './AsksInRuns.tsx'
import { Crowded } from './Crowded.tsx'
import { EarlierMessages } from './EarlierMessages.tsx'
import { ReplyDock } from './ReplyDock.tsx'
import { Request } from './Request.tsx'
import { isStuck, Stuck } from './Stuck.tsx'
import { TaskResult } from './TaskResult.tsx'
import { TaskRow } from './TaskRow.tsx'
import { plainAnswer } from './taskFacts.ts'
import { buildTimeline, condenseTimeline, type TimelineItem } from './timeline/buildTimeline.ts'
import { Timeline } from './timeline/Timeline.tsx'
import { revealToolCall } from './timeline/TimelineStep.tsx'
import { turnWords } from './turnWords.ts'
import { Undone } from './Undone.tsx'
import { Unread } from './Unread.tsx'
import { useFollowEnd } from './useFollowEnd.ts'
import { giveKeyboardTo, useReplyAfter, useStrayLetters } from './useKeyboardPlace.ts'

/** The conversation: what was asked, what the agent did, what it needs now, how it ended, and a reply. */
export function TaskThread({ detail }: { readonly detail: TaskDetailView }) {
  const { task, agentName, toolCalls, approvals, events, subtasks } = detail
  const unread = task.unread?.length ?? 0
  const items = useMemo(
    () => buildTimeline({ toolCalls, approvals, events }, unread).filter(item => !isOnCard(item, approvals)),
    [toolCalls, approvals, events, unread],
  )
  const pending = approvals.filter(approval => approval.state === 'pending')
  const { questions, automationEnabled, tasks } = useAppStore()
  // The page knows only the latest tasks, and hears of new ones.
  const followUps = [...detail.followUps, ...tasks.filter(({ follows }) => follows === task.id)]
  const question = questions.find(({ taskId }) => taskId === task.id)
  const needsUser = pending.length > 0 || question !== undefined
  const active = automationEnabled && BUSY_TASK_STATES.includes(task.state)
  const working = (active || needsUser) && task.state !== 'paused'
  const finished = isFinishedTask(task.state)

  const answer = plainAnswer(task)

  const thread = useRef<HTMLDivElement>(null)
  const end = useRef<HTMLDivElement>(null)
  const reply = useRef<HTMLTextAreaElement>(null)
  useReplyAfter(reply, needsUser)
  useStrayLetters(reply)
  useReplyAfter(reply, task.state === 'paused')
  const growth = pending[0]?.id ?? question?.toolCallId ?? [items.length, finished].join()
  const findText = () => {
    const read = needsUser ? '.needs-user' : finished && '.result, .answer, .entry[data-kind="msg"]'
    return read ? [...(thread.current?.querySelectorAll(read) ?? [])].at(-1) : undefined
  }
  useFollowEnd(end, growth, findText, text => needsUser && giveKeyboardTo(text))
  return (
    <>
      <div ref={thread} className="thread">
        <EarlierMessages parts={detail.earlier} />
        <Request task={task} />
        <section className="agent-part" aria-label="Timeline">
          <AgentName state={active ? 'running' : needsUser ? 'attention' : 'idle'} name={agentName} />
          <Timeline items={items} />
          {needsUser && (
            <fieldset className="needs-user" aria-label="Needs you">
              {pending.map((approval, index) => (
                <ApprovalCard
                  key={approval.id}
                  approval={approval}
                  first={index === 0}
                  paused={task.state === 'paused'}
                />
              ))}
              {question && (
                <QuestionCard key={question.toolCallId} question={question} first={pending.length === 0} />
              )}
            </fieldset>
          )}
          {isStuck(task) && <Stuck task={task} />}
          {active && !needsUser && <Working task={task} />}
          {task.state === 'queued' && !automationEnabled && (
            <p className="working idle">This starts when you turn automation back on.</p>
          )}
          {finished && !answer && (
            <TaskResult task={task} toolCalls={toolCalls} onShowCall={revealToolCall} />
          )}
          {finished && answer && !shows(items, answer) && <Markdown className="answer" text={answer} />}
          <Undone cause={task.cause} />
          {task.state === 'completed' && task.result?.onlyAnswered && task.cause?.kind !== 'undone' && (
            <p className="hint side-note">Velmora only answered; it did nothing on this computer.</p>
          )}
          {finished && task.origin.kind === 'schedule' && <AsksInRuns scheduleId={task.origin.scheduleId} />}
          {task.crowdedBy && <Crowded by={task.crowdedBy} />}
        </section>
        <Unread task={task} isSent={followUps.length > 0} />
        {subtasks.length > 0 && (
          <section className="delegated" aria-labelledby="delegated-tasks">
            <h2 className="group-label" id="delegated-tasks">
              Delegated tasks
            </h2>
            {subtasks.map(child => (
              <TaskRow
                key={child.id}
                task={child}
                onOpen={() => appStore.go({ view: 'task', taskId: child.id })}
              />
            ))}
          </section>
        )}
      </div>
      <ReplyDock field={reply} task={task} working={working} question={question} followUps={followUps} />
      <div ref={end} />
    </>
  )
}

/** What the agent said with a step stands on the card that asks about it. */
function isOnCard(item: TimelineItem, approvals: readonly ApprovalView[]): boolean {
  if (item.kind !== 'message') return false
  return approvals.some(({ state, said }) => state === 'pending' && said === item.text.trim())
}

/** Whether the last messages of the timeline say this; a thinking note is closed, so it shows nothing. */
function shows(items: readonly TimelineItem[], text: string): boolean {
  const messages = condenseTimeline(items).filter(item => item.kind === 'message')
  const shown = messages.slice(messages.findLastIndex(({ note }) => note) + 1)
  return (
    turnsIn(
      text,
      shown.map(message => message.text),
    ) > 0
  )
}

function AgentName({ state, name }: { readonly state: MarkState; readonly name: string }) {
  return (
    <h2 className="speaker">
      <Mark state={state} size={18} />
      {name}
    </h2>
  )
}

function Working({ task }: { readonly task: TaskView }) {
  const { tasks, reading } = useAppStore()
  const { id, state } = task
  const share = reading[id]
  const words =
    state === 'queued'
      ? turnWords(task, tasks)
      : share !== undefined
        ? readingWords(share, state === 'planning')
        : state === 'planning'
          ? 'Planning'
          : 'Working'
  return (
    <p className="working" role="status">
      <span className="working-dots" aria-hidden>
        <i />
        <i />
        <i />
      </span>
      {words}
    </p>
  )
}

/** What a model on this computer is at: reading takes a slow one minutes, and tells how far it is. */
function readingWords(share: number, isFirst: boolean): string {
  if (share >= 1) return 'Thinking'
  return `${isFirst ? 'Reading your request' : 'Reading what it found'}: ${Math.floor(share * 100)} %`
}
