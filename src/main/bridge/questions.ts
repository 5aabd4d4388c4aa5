import type { SqliteStore, Task, ToolCall, ToolRegistry } from '@velmora/core'
import { ANSWER_OPTIONS, asksForSecret } from '@velmora/core/types'
import { defaultRedactor, isRecord } from '@velmora/ground'
import { type OpenQuestion, QUESTION_STATES } from '../../shared/bridge/index.ts'
import { questionPage } from '../services/QuestionPages.ts'

const MAX_TASKS = 200

interface Sources {
  readonly store: SqliteStore
  readonly registry: Pick<ToolRegistry, 'userPages'>
}

/** The questions that tasks wait for the user to answer, the oldest first. */
export function openQuestions(sources: Sources): readonly OpenQuestion[] {
  const { store } = sources
  const questions = new Map<string, OpenQuestion>()
  for (const call of store.findToolCallsByState(['awaiting_answer'])) {
    const task = questions.has(call.taskId) ? null : store.getTask(call.taskId)
    if (task && QUESTION_STATES.includes(task.state)) questions.set(task.id, questionOf(sources, task, call))
    if (questions.size === MAX_TASKS) break
  }
  return [...questions.values()].sort((a, b) => (a.askedAt < b.askedAt ? -1 : a.askedAt > b.askedAt ? 1 : 0))
}

function questionOf(sources: Sources, task: Task, call: ToolCall): OpenQuestion {
  const control = isRecord(call.resultData) ? call.resultData.control : null
  const { question, options } = isRecord(control) ? control : {}
  const asked = isText(question) ? question : 'The agent has a question for you.'
  const view = {
    taskId: task.id,
    taskTitle: task.title,
    taskState: task.state,
    toolCallId: call.id,
    question: asked,
    wantsSecret: asksForSecret(asked),
    options: Array.isArray(options) ? options.filter(isText).slice(0, ANSWER_OPTIONS) : [],
    askedAt: call.endedAt ?? call.startedAt ?? task.updatedAt,
    page: questionPage(sources, call),
  }
  // For the user, who must read the question as it was asked.
  return defaultRedactor.redactValue(view, 'model')
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== ''
}
