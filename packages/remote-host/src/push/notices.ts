import { approvalLine, type News, type NewsKind, newsLine, whyFailed, whyPaused } from '@velmora/core'
import type { PushTopic } from '../DeviceRegistry.ts'
import type { PushRequest } from './PushSender.ts'

export const PUSH_TOPICS: readonly PushTopic[] = ['approvals', 'progress', 'outcomes']

export const PUSH_KIND_TOPIC: Readonly<Record<NewsKind, PushTopic>> = {
  approval: 'approvals',
  question: 'approvals',
  started: 'progress',
  finished: 'outcomes',
  undone: 'outcomes',
  answered: 'outcomes',
  failed: 'outcomes',
  blocked: 'outcomes',
}

/** A test has no topic: it goes to every device that can be told of anything. */
export type NoticeKind = NewsKind | 'test'

/** One notification before it is addressed to devices. */
export interface Notice {
  readonly kind: NoticeKind
  readonly taskId?: string
  readonly approvalId?: string
  /** A newer notification takes the place of an older one with the same tag. */
  readonly tag: string
  readonly detail: string
  readonly urgency: PushRequest['urgency']
  /** The task waits for something that ends without the user. */
  readonly passes?: true
}

/** Of what an agent handed on to another, only that it waits for the user: else the task that it belongs to is told. */
export function noticeOf(news: News): Notice | undefined {
  if (news.kind === 'approval') {
    const { id, taskId } = news.approval
    const tag = `approval:${id}`
    return {
      kind: 'approval',
      taskId,
      approvalId: id,
      tag,
      detail: approvalLine(news.approval),
      urgency: 'high',
    }
  }
  if (news.kind === 'question') {
    const { taskId, data } = news.event
    const detail = data.question ? `“${data.question}”` : ''
    return { kind: 'question', taskId, tag: `question:${taskId}`, detail, urgency: 'high' }
  }
  const { kind, task } = news
  if (task.parentId !== null && kind !== 'blocked') return undefined
  const about = { kind, taskId: task.id, tag: `task:${task.id}` }
  switch (kind) {
    case 'started':
      return { ...about, detail: task.title, urgency: 'low' }
    case 'finished':
      return { ...about, detail: task.title, urgency: 'normal' }
    case 'undone':
      return { ...about, detail: `${task.title} — ${whyPaused(task)}`, urgency: 'normal' }
    case 'answered':
      return { ...about, detail: `${task.title} — ${task.result?.summary ?? ''}`, urgency: 'normal' }
    case 'failed':
      return {
        ...about,
        detail: `${task.title} — ${whyFailed(task)}`,
        urgency: 'normal',
      }
    case 'blocked': {
      const detail = `${task.title} — ${whyPaused(task) || 'it needs you'}`
      const passes = task.passingReason && task.passingReason !== 'model_off'
      return { ...about, detail, urgency: 'normal', ...(passes && { passes }) }
    }
  }
}

const MAX_DETAIL = 120

/** What a notification says. Without details it names nothing but the computer. */
export function noticeTexts({ kind, detail, passes }: Notice, host: string, details: boolean) {
  const { title, body } = passes ? passingWords(host) : wordsOf(kind, host)
  const line = details && kind !== 'test' ? newsLine(detail, MAX_DETAIL) : ''
  return { title, body: line || body }
}

function passingWords(host: string) {
  return { title: 'Task paused', body: `A task on ${host} is paused. It will go on by itself.` }
}

function wordsOf(kind: NoticeKind, host: string): { readonly title: string; readonly body: string } {
  switch (kind) {
    case 'approval':
      return { title: 'Approval needed', body: `${host} is waiting for you. Open Velmora to review it.` }
    case 'question':
      return { title: 'The agent has a question', body: `A task on ${host} needs an answer.` }
    case 'started':
      return { title: 'Task started', body: `Work started on ${host}.` }
    case 'finished':
      return { title: 'Task finished', body: `A task on ${host} is done.` }
    case 'undone':
      return { title: 'Not everything was done', body: `A task on ${host} ended. Open Velmora for details.` }
    case 'answered':
      return { title: 'Answered', body: `A task on ${host} has an answer.` }
    case 'failed':
      return {
        title: 'Task could not be completed',
        body: `A task on ${host} stopped. Open Velmora for details.`,
      }
    case 'blocked':
      return { title: 'Task is waiting for you', body: `A task on ${host} is paused and needs you.` }
    case 'test':
      return {
        title: 'Velmora notifications work',
        body: `This device will be told when ${host} needs you.`,
      }
  }
}
