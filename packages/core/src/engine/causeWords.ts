import { asSentence } from '../agent/asSentence.ts'
import { FOREGROUND_RESOURCE } from '../locks/foregroundResource.ts'
import { DEFAULT_AGENT_ID } from '../types/agent.ts'
import type { Task } from '../types/task.ts'
import type { ReachedLimit, StopSource, TaskCause, UndoneStep } from '../types/taskCause.ts'

interface CauseWords {
  /** For the user, with what they can do. */
  readonly told: string
  /** For one who only has to wait, because the task goes on by itself. */
  readonly waiting?: string
  /** For the task's record, which models and other devices read; the same as `told` unless it is given. */
  readonly record?: string
}

/** The sentence that a task keeps as the reason of its state. */
export function recordedSentence(cause: TaskCause): string {
  const { told, record = told } = causeWords(cause)
  return cause.lastStepUnsure ? unsureWords(record) : record
}

/** What a task keeps of why it is as it is. */
export function because(why: string | TaskCause): Pick<Task, 'cause' | 'stateReason'> {
  return typeof why === 'string'
    ? { cause: null, stateReason: why }
    : { cause: why, stateReason: recordedSentence(why) }
}

/** Of a task that would go on by itself if its last step couldn't have taken effect already. */
export function unsureWords(why: string): string {
  return `${why} Its last step may have taken effect already: check that, then resume.`
}

/** The words of every cause. */
export function causeWords(cause: TaskCause): CauseWords {
  switch (cause.kind) {
    case 'paused_by_user':
      // Nobody is told of what they did themselves.
      return { told: '', record: 'Paused by you.' }
    case 'schedule_off':
      return { told: 'Its schedule no longer runs. Resume to let this run go on all the same.' }
    case 'stopped':
      return { told: STOPPED[cause.source], record: `Stopped: ${cause.reason}` }
    case 'closed':
      return { told: 'Velmora was closed while this task was running.' }
    case 'restarted': {
      const waiting = 'Velmora was restarted while this task was running.'
      return { told: `${waiting} Resume to continue.`, waiting }
    }
    case 'ended_twice':
      return {
        told: 'Velmora has ended without warning twice while this task was running, so it does not go on by itself. Resume to try again.',
      }
    case 'step_cut_off':
      return { told: 'Velmora stopped while a step was running. Check the result of that step, then resume.' }
    case 'budget':
      return {
        ...limitWords(cause),
        record: `${limitReached(cause)} Raise the budget or resume to continue.`,
      }
    case 'approval_expired':
      return { told: 'The approval request expired. Resume to ask again.' }
    case 'desktop_away': {
      const why = `${cause.reason}. Resume when you are back.`
      return { told: capitalised(why), record: `Paused: ${why}` }
    }
    case 'gave_way':
      return { told: capitalised(asSentence(cause.detail)), record: `Paused: ${cause.detail}` }
    case 'not_saved': {
      const why = 'Velmora could not save how far this task got. Check that the disk has room'
      return { told: `${why}, then resume.`, waiting: `${why}.` }
    }
    case 'damaged_database':
      return {
        told: 'Velmora’s database is damaged. Quit Velmora and open it again, which repairs it. Then resume.',
      }
    case 'model':
      return { told: cause.message, ...(cause.plain && { waiting: cause.plain }) }
    case 'key_rejected': {
      const rejected = 'The model provider rejected the API key. Update it in Settings'
      const where = `${rejected} → Account and AI`
      return { told: `${where}, then resume.`, waiting: `${where}.`, record: `${rejected}, then resume.` }
    }
    case 'answers_break_off':
      return {
        told: `The model's service has broken off its answer ${cause.times} times in a row, and each time costs money. Resume to try again.`,
      }
    case 'no_answer':
      return { told: `The model gave no answer, ${cause.times} times in a row. ${anotherModel(cause)}` }
    case 'only_thinks': {
      const next = cause.isLocal ? ANOTHER_MODEL : 'let the agent think less by lowering its effort'
      return { told: `The model only thinks and comes to no answer. Resume to try again, or ${next}.` }
    }
    case 'in_circles':
      return { told: `The model only repeats itself and gets no further. ${anotherModel(cause)}` }
    case 'no_room':
      return {
        told: 'This task is too long for the model, which has too little room left to answer. Pick a model with more memory in Models, then resume, or start a shorter task.',
      }
    case 'repeated_failure': {
      const { times, tool, step, error } = cause
      const failed = `The same step has failed ${times} times in a row`
      const next = 'Resume to let the agent go on, or cancel the task and ask in another way.'
      const inVain =
        tool === 'task_complete'
          ? 'The model has tried to end this task'
          : 'The model has tried the same step'
      return {
        told: step
          ? `${failed}: ${asSentence(step)} ${asSentence(error)} ${anotherModel(cause)}`
          : `${inVain} ${times} times, but wrote it so that Velmora can’t carry it out. ${anotherModel(cause)}`,
        record: `${failed}: ${asSentence(step ?? tool)} ${asSentence(error)} ${next}`,
      }
    }
    case 'repeated_step':
      return {
        told: `The agent has taken the same step ${cause.times} times in a row, each time with the same result: ${asSentence(cause.step)} ${anotherModel(cause)}`,
      }
    case 'resource': {
      const { resource, holder } = cause
      const isDesktop = resource === FOREGROUND_RESOURCE
      const waitingFor = (name: string) => `Waiting for ${name}: in use by "${holder}".`
      return isDesktop
        ? { told: waitingFor('the mouse and keyboard') }
        : { told: waitingFor(`the ${resource}`), record: waitingFor(resource) }
    }
    case 'specialist_paused': {
      const waiting = `Waiting for ${cause.agentName}, which is paused: `
      return { told: waiting + cause.why, record: waiting + cause.recorded }
    }
    case 'undone': {
      const steps = undoneWords(cause.steps)
      return { told: `Not done: ${steps}.`, record: `Not everything was done: ${steps}.` }
    }
    case 'refused': {
      const category = cause.category ? ` (${cause.category})` : ''
      const why = cause.explanation ? ` ${cause.explanation}` : ''
      return {
        told: `The model declined to do this.${why}`,
        record: `The model declined to continue this task${category}.${why}`,
      }
    }
    case 'request_refused':
      return {
        told: 'The model’s service couldn’t take what Velmora sent it.',
        record: `Model request failed: ${cause.detail}`,
      }
    case 'fault':
      return {
        told: 'Something went wrong inside Velmora.',
        record: cause.during === 'run' ? cause.detail : `Internal error: ${cause.detail}`,
      }
  }
}

/** Who reads one line has no use for more. */
const MOST_NAMED = 3

function undoneWords(steps: readonly UndoneStep[]): string {
  const named = steps.slice(0, MOST_NAMED).map(({ what, how }) => `${what} (${HOW_UNDONE[how]})`)
  const others = steps.length - named.length
  return [...named, ...(others > 0 ? [`and ${others} more`] : [])].join('; ')
}

export const HOW_UNDONE: Readonly<Record<UndoneStep['how'], string>> = {
  failed: 'failed',
  denied: 'not allowed',
  rejected: 'rejected by you',
  unsure: 'outcome unknown',
}

function anotherModel({ isLocal }: { readonly isLocal: boolean }): string {
  const where = isLocal ? ANOTHER_MODEL : 'let the agent think more by raising its effort'
  return `Resume to try again, or ${where}.`
}

const ANOTHER_MODEL = 'pick another model in Models'

const STOPPED: Readonly<Record<StopSource, string>> = {
  window: 'Stopped from the Velmora window.',
  shortcut: 'Stopped by the stop shortcut.',
  tray: 'Stopped from the tray.',
  device: 'Stopped from another device.',
}

export function limitReached(reached: ReachedLimit): string {
  switch (reached.limit) {
    case 'task_cost':
      return `Task budget reached: ${usd(reached.usedUsd)} of ${usd(reached.ofUsd)}.`
    case 'steps':
      return `Step limit reached: ${reached.used} of ${reached.of} model steps.`
    case 'time':
      return `Time limit reached: ${reached.usedMinutes} of ${reached.ofMinutes} minutes of active work.`
    case 'agent_day':
      return `${reached.agentName}'s daily budget reached: ${usd(reached.usedUsd)} of ${usd(reached.ofUsd)}.`
    case 'all_day':
      return `Daily model budget reached: ${usd(reached.usedUsd)} of ${usd(reached.ofUsd)}.`
  }
}

/** What can be done about a reached budget depends on whose it is. */
function limitWords(reached: ReachedLimit): CauseWords {
  const sentence = limitReached(reached)
  switch (reached.limit) {
    case 'task_cost':
      return {
        told: `Spending limit reached: ${usd(reached.usedUsd)} of ${usd(reached.ofUsd)}. Resume to let it spend more.`,
      }
    case 'steps':
    case 'time':
      return { told: `${sentence} Resume to let it go on.` }
    case 'agent_day':
      return dayWords(sentence, reached.agentId === DEFAULT_AGENT_ID ? BUDGETS : 'Agents')
    case 'all_day':
      return dayWords(sentence, BUDGETS)
  }
}

const BUDGETS = 'Settings → Autonomy & budgets'

function dayWords(sentence: string, place: string): CauseWords {
  return {
    told: `${sentence} Raise it in ${place}, or resume tomorrow.`,
    waiting: `${sentence} It begins anew tomorrow, and you can raise it in ${place}.`,
  }
}

function usd(amount: number): string {
  return `$${amount.toFixed(2)}`
}

function capitalised(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}
