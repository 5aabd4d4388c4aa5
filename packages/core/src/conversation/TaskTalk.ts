import { isRecord } from '@velmora/ground/json'
import type { ModelProvider, TranscriptMessage } from '../agent/contract.ts'
import { isTaskMessage } from '../agent/prompt.ts'
import { sizeOfMessage, sizeOfText, withoutPictures, withResults, wordsIn } from '../agent/storedMessage.ts'
import { gistOf } from '../agent/thoughts.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { shortResult } from '../tools/resultText.ts'
import { TERMINAL_TOOL } from '../types/programs.ts'
import type { Task } from '../types/task.ts'
import { answerIn, type ToolCall } from '../types/toolCall.ts'
import type { Talk } from './askInRoom.ts'
import { ANSWER_CHARS } from './longWords.ts'
import { makeRoom, type Way } from './makeRoom.ts'
import { type NamedStep, nameStep } from './nameStep.ts'
import { type ConversationSources, conversationBefore, partsBefore } from './readConversation.ts'
import { findEarlier } from './readEarlier.ts'
import { EARLIER_TOOL, sizeOfNamed, tellConversation, tellProgress } from './tellConversation.ts'

/** So much of an older result stays, unless it is short: the list of a folder is needed again and again. */
const BRIEF_CHARS = 300
const SHORT_CHARS = 2_500

type Sources = ConversationSources & {
  readonly store: Pick<SqliteStore, 'getApproval' | 'listMessages' | 'listToolCalls'>
}

/** First so much stays of what the model thought before each step that is only named, then less. */
const THOUGHT_CHARS = { first: 200, last: 80 }
/** The same of what it said, when nothing else is left to make room. */
const SAID_CHARS = 80

/** The conversation from before, the request, or an answer of the model with all that followed it. */
interface Part {
  readonly kind: 'conversation' | 'request' | 'step'
  /** The position of its first message. */
  readonly seq: number
  readonly stored: readonly TranscriptMessage[]
  /** How the model is told of it: by messages, or for a step by its name. */
  readonly told: readonly TranscriptMessage[] | NamedStep
  readonly size: number
}

/**
 * A task as its model is told it. What is stored stays as it is. Where the model has no room for it, older results are
 * shortened first, then the steps themselves are only named, and last the conversation from before makes room. The
 * request always stays, with all that the user said since, and the rest can be read again.
 */
export class TaskTalk implements Talk {
  readonly #sources: Sources
  readonly #task: Task
  readonly #model: Pick<ModelProvider, 'userMessage'>
  readonly #isLocal: boolean
  readonly #parts: Part[] = []
  /** How many of the stored messages they hold. */
  #read = 0
  readonly #calls: ToolCall[] = []
  #number: number | undefined

  constructor(sources: Sources, task: Task, model: ModelProvider) {
    this.#sources = sources
    this.#task = task
    this.#model = model
    this.#isLocal = model.id === 'local'
  }

  get size(): number {
    return this.#parts.reduce((sum, { size }) => sum + size, 0)
  }

  get messages(): readonly TranscriptMessage[] {
    const named = this.#parts.flatMap(({ told }) => ('steps' in told ? told : []))
    const progress = named.length > 0 ? [this.#model.userMessage(tellProgress(named))] : []
    return this.#parts.flatMap(({ kind, told }) => {
      if ('steps' in told) return []
      return kind === 'request' ? [...told, ...progress] : told
    })
  }

  /** Once more as for each earlier request, so that the model's service finds in its cache what it was told then. */
  makeRoom(room: number): void {
    const shorten = () => makeRoom(this.#parts, room, ({ size }) => size, this.#ways)
    const stored = this.#sources.store.listMessages(this.#task.id)
    for (const { seq, message } of stored.slice(this.#read)) {
      if (message.role === 'assistant') shorten()
      this.#add(seq, message)
    }
    this.#read = stored.length
    shorten()
  }

  #add(seq: number, message: TranscriptMessage): void {
    const last = this.#parts.at(-1)
    const isRequest = last?.kind !== 'request' && last?.kind !== 'step' && isTaskMessage(wordsIn(message))
    const kind = message.role === 'assistant' ? 'step' : isRequest ? 'request' : undefined
    if (last && !kind) {
      // What has been shortened was answered, so nothing follows in it.
      const stored = [...last.stored, message]
      this.#parts[this.#parts.length - 1] = { ...last, stored, ...this.#toldBy(stored) }
    } else {
      this.#parts.push({ kind: kind ?? 'conversation', seq, stored: [message], ...this.#toldBy([message]) })
    }
  }

  readonly #ways: readonly Way<Part>[] = [
    {
      of: 'latest',
      // What has to be read in pieces anyway leaves room for what is known already.
      shorten: (part, _, room) => (part.size > room * 0.9 ? this.#cut(part, part.size - room * 0.6) : part),
    },
    { of: 'earlier', shorten: part => this.#brief(part) },
    { of: 'earlier', shorten: part => (this.#isBrief(part) ? this.#name(part) : part) },
    { of: 'earlier', shorten: part => shortenThoughts(part, THOUGHT_CHARS.first) },
    { of: 'earlier', isDear: true, shorten: part => shortenThoughts(part, THOUGHT_CHARS.last) },
    {
      of: 'earlier',
      isDear: true,
      shorten: part => shortenThoughts(this.#name(part), THOUGHT_CHARS.last),
    },
    { of: 'earlier', shorten: part => this.#retell(part, part.size / 2) },
    {
      of: 'latest',
      shorten: (part, excess, room) => this.#cut(part, Math.min(excess, part.size - room / 2)),
    },
    { of: 'earlier', shorten: part => this.#retell(part, 0) },
    { of: 'earlier', shorten: forget },
    // Else a long task would have no room left to go on in.
    { of: 'earlier', isDear: true, shorten: forgetThoughts },
    { of: 'earlier', isDear: true, shorten: shortenOwnWords },
    { of: 'latest', shorten: (part, excess) => this.#cut(part, excess) },
  ]

  #brief(part: Part): Part {
    return this.#shorten(part, part.stored.map(withoutPictures), ({ length }) => {
      return length < SHORT_CHARS ? length : BRIEF_CHARS
    })
  }

  /** Whether most of what a step gave has gone already. */
  #isBrief({ told, stored }: Part): boolean {
    return !('steps' in told) && this.#sizeOf(told) < this.#sizeOf(stored)
  }

  /** What the model has not read yet keeps as much as there is room for. */
  #cut(part: Part, excess: number): Part {
    let left = excess + this.#sizeOf(part.stored) - part.size
    return this.#shorten(part, part.stored, text => {
      const perChar = sizeOfText(text, this.#isLocal) / text.length
      const most = Math.max(BRIEF_CHARS, Math.floor(text.length - left / perChar))
      left -= (text.length - most) * perChar
      return most
    })
  }

  #shorten(part: Part, messages: readonly TranscriptMessage[], most: (text: string) => number): Part {
    if (part.kind !== 'step' || 'steps' in part.told) return part
    const calls = this.#callsOf(part)
    const told = messages.map(message =>
      withResults(message, (text, modelCallId) => {
        const call = calls.find(each => each.modelCallId === modelCallId)
        if (!call) return text
        // What the user answered holds for the whole task.
        const isAnswer = answerIn(text) !== undefined
        const least = isAnswer ? ANSWER_CHARS : 0
        return shortResult(text, Math.max(least, most(text)), {
          goOn: (shown, given) => this.#goOn(call, shown, given),
          // Programs say last what came of it, and people what they want.
          keepsEnd: isAnswer || call.tool === TERMINAL_TOOL,
        })
      }),
    )
    return { ...part, ...this.#toldBy(told) }
  }

  /** How the model reads on after so many characters of what a step gave: where that came from an earlier one, there. */
  #goOn(call: ToolCall, shown: number, given: string): string {
    const from = call.tool === EARLIER_TOOL && isRecord(call.input) ? call.input : undefined
    const number = from?.number ?? this.#numberOf(call)
    const begin = from ? Number(from.offset ?? 0) : this.#placeOf(call, given)
    return `call ${EARLIER_TOOL} with number "${number}" and offset ${begin + shown}`
  }

  /** Where what a step gave begins in the text that stands under its number. */
  #placeOf(call: ToolCall, given: string): number {
    const text = findEarlier(this.#sources, this.#task, this.#numberOf(call))?.text() ?? ''
    return Math.max(0, text.lastIndexOf(given))
  }

  #name(part: Part): Part {
    if (part.kind !== 'step') return part
    const isCited = this.#task.successCriteria.length > 0
    const steps = this.#callsOf(part).map(call => {
      return { call, number: this.#numberOf(call), ...(isCited && { callId: call.id }) }
    })
    const before = this.#parts[this.#parts.indexOf(part) - 1]?.stored
    return { ...part, ...namedBy(nameStep(this.#sources, part.stored, steps, before)) }
  }

  #retell(part: Part, room: number): Part {
    if (part.kind !== 'conversation') return part
    const texts = tellConversation([...conversationBefore(this.#sources, this.#task)], room)
    return { ...part, ...this.#toldBy(texts.map(text => this.#model.userMessage(text))) }
  }

  #toldBy(told: readonly TranscriptMessage[]): Pick<Part, 'told' | 'size'> {
    return { told, size: this.#sizeOf(told) }
  }

  #sizeOf(messages: readonly TranscriptMessage[]): number {
    return messages.reduce((sum, message) => sum + sizeOfMessage(message, this.#isLocal), 0)
  }

  #callsOf({ seq }: Part): readonly ToolCall[] {
    const { store } = this.#sources
    if ((this.#calls.at(-1)?.messageSeq ?? -1) < seq)
      this.#calls.push(...store.listToolCalls(this.#task.id, this.#calls.at(-1)?.seq))
    return this.#calls.filter(call => call.messageSeq === seq)
  }

  /** Under which the model finds a step. The request has the number after those of the earlier messages. */
  #numberOf({ seq }: ToolCall): string {
    this.#number ??= partsBefore(this.#sources, this.#task).length + 1
    return `${this.#number}.${seq}`
  }
}

/** What was said or found out in a step that is only named stays, under the number by which it can be read again. */
function forget(part: Part): Part {
  if (!('steps' in part.told)) return part
  const { said, steps } = part.told
  const found = steps.filter(({ thought }) => thought).map(step => ({ ...step, summary: '' }))
  return { ...part, ...namedBy({ said, steps: found }) }
}

function forgetThoughts(part: Part): Part {
  if (!('steps' in part.told)) return part
  const { said, steps } = part.told
  const leftOut = steps.find(({ thought }) => thought)?.number
  return leftOut ? { ...part, ...namedBy({ said, steps: [], leftOut }) } : part
}

/** Never the user's. */
function shortenOwnWords(part: Part): Part {
  const { told } = part
  if (!('steps' in told)) return part
  const said = told.said.map(each => {
    return each.who === 'agent' ? { ...each, text: gistOf(each.text, SAID_CHARS) } : each
  })
  const isShorter = said.some(({ text }, index) => text !== told.said[index]?.text)
  return isShorter ? { ...part, ...namedBy({ ...told, said, isShortened: true }) } : part
}

function shortenThoughts(part: Part, most: number): Part {
  if (!('steps' in part.told)) return part
  const steps = part.told.steps.map(({ thought, ...step }) => {
    return thought ? { ...step, thought: gistOf(thought, most) } : step
  })
  return { ...part, ...namedBy({ ...part.told, steps }) }
}

function namedBy(told: NamedStep): Pick<Part, 'told' | 'size'> {
  return { told, size: sizeOfNamed(told) }
}
