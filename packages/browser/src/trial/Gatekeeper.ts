import { type JsonRecord, numberIn, recordIn, recordsIn, textIn, textsIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText } from '../session/answerSections.ts'
import { Entries } from '../session/Entries.ts'
import { BrowserTabs } from './BrowserTabs.ts'
import { Door, GO, REFUSE } from './Door.ts'
import { GateLine } from './GateLine.ts'
import { NEW, openingScript } from './gateScripts.ts'
import { Habits } from './Habits.ts'
import type { Trust } from './Press.ts'
import { Refusals } from './Refusals.ts'
import type { RefusedBefore } from './RefusedBefore.ts'
import type { SentRequest } from './SentRequest.ts'
import type { Decision, Later } from './WaitingRequests.ts'
import type { Wish } from './Wish.ts'

/** A page has begun by then, and has done what was put off. */
const IDLE_MS = 10_000

/** From the least trusting. */
const TRUSTS: readonly Trust[] = ['open', 'harmless', 'agreed']

/**
 * Answers the gate in the automation server, through which all goes that pages send: by the door of the task's page that it
 * comes from.
 */
export class Gatekeeper {
  readonly tabs = new BrowserTabs()
  readonly #line = new GateLine(said => this.#hear(said))
  readonly #habits = new Habits()
  /** A page may try again in another task what was refused in one, also when that is over. */
  readonly #refusals: Refusals
  /** By the name of the task's page. */
  readonly #doors = new Map<string, Door>()
  #decisions = new Map<number, Decision | Promise<Decision>>()

  constructor(refusedBefore?: RefusedBefore) {
    this.#refusals = new Refusals(refusedBefore, this.#habits)
  }

  /** Makes the door of a task's page. */
  doorFor(owner: string, entered = new Entries()): Door {
    const door = new Door(entered, this.#habits, this.#refusals)
    this.#doors.set(owner, door)
    return door
  }

  removeDoor(owner: string): void {
    this.#doors.get(owner)?.end()
    this.#doors.delete(owner)
  }

  /** Puts the gate into a new browser, which has to be before it shows a page. Gives whether it is one. */
  async openGate(run: (code: string) => Promise<McpToolResult>): Promise<boolean> {
    const answer = await run(openingScript(await this.#line.address()))
    const isNew = answerText(answer.content).includes(NEW)
    if (isNew) {
      this.#decisions = new Map()
      for (const door of this.#doors.values()) door.beginAnew()
    }
    return isNew
  }

  /** The browser ends, and takes along what waits. */
  end(): void {
    for (const door of this.#doors.values()) door.end()
  }

  async close(): Promise<void> {
    this.end()
    await this.#line.close()
  }

  #hear(said: JsonRecord): unknown {
    const id = Number(said.id)
    const doors = this.#doorsOf(said)
    const inMs = (Array.isArray(said.inMs) ? said.inMs : []).filter(ms => typeof ms === 'number')
    switch (said.kind) {
      case 'tabs':
        return this.tabs.note(recordsIn(said, 'tabs'))
      case 'isFree':
        return doors.every(door => door.isFree(originIn(said)))
      case 'sent':
        return this.#habits.note(wishIn(said).request, false, true)
      case 'answered': {
        const [{ request }, status = 0] = [wishIn(said), numberIn(said, 'status')]
        if (status >= 200 && status < 300) this.#habits.noteAnswer(request)
        for (const door of this.#doors.values()) door.noteAnswer(request, status)
        return null
      }
      case 'end':
        for (const door of doors) door.noteEnd(textIn(said, 'url'), textIn(said, 'next'))
        return null
      case 'rests':
        for (const door of doors) door.notePutOff(inMs)
        return null
      case 'gaveUp':
        for (const door of this.#doors.values()) door.noteGivenUp(id)
        return null
      case 'outlived':
        for (const door of this.#doors.values()) door.noteOutlived(id)
        return null
      case 'outcome':
        for (const door of this.#doors.values())
          door.noteOutcome(id, { isSent: said.isSent === true, status: numberIn(said, 'status') })
        return null
      case 'wish': {
        const decided = this.#decide(id, wishIn(said), doors.length === 1 ? this.#withOthers(doors) : doors)
        if (!('later' in decided)) return decided
        this.#remember(id, decided.later)
        return { decision: 'wait', isQuiet: decided.isQuiet }
      }
      case 'decision':
        return this.#decisions.get(id) ?? REFUSE
    }
    return null
  }

  /** That of the page which something comes from, all where nobody knows, and none for a tab of Velmora's own. */
  #doorsOf(said: JsonRecord): readonly Door[] {
    const own = this.#doors.get(textIn(said, 'owner'))
    if (own) return [own]
    return originIn(said).pages.length > 0 ? [] : [...this.#doors.values()]
  }

  /**
   * Many a program has one of its tabs send what is done in any of them. One where nobody has done anything for a while may do so
   * for another task.
   */
  #withOthers(own: readonly Door[]): readonly Door[] {
    const hasActed = ({ isActing, openedAt, pressedAt }: Door) =>
      isActing || Date.now() - Math.max(openedAt, pressedAt) < IDLE_MS
    const others = own.some(hasActed) ? [] : [...this.#doors.values()].filter(each => !own.includes(each))
    return [...own, ...others.filter(hasActed)]
  }

  #decide(id: number, wish: Wish, doors: readonly Door[]): Decision | Later {
    const pressed = doors.filter(door => !door.isFree(wish)).toSorted((a, b) => b.pressedAt - a.pressedAt)
    const trusts = pressed.map(door => door.trustFor(wish))
    const [door = doors[0]] = pressed
    // Nobody acts, so that a "no" holds whichever task acted last.
    const isKeptBack = pressed.length > 1 && !doors.some(({ isActing }) => isActing)
    if (isKeptBack && door?.hasRefused(wish.request)) return door.refuseAtOnce(wish.request)
    const trust = TRUSTS.find(each => trusts.includes(each))
    const others = pressed.length > 1 ? { trust, isSoon: pressed.some(each => each.isSoon(wish)) } : undefined
    return door?.decide(id, wish, others) ?? GO
  }

  /** The gate asks again where an answer was lost. */
  async #remember(id: number, decision: Promise<Decision>): Promise<void> {
    const decisions = this.#decisions
    decisions.set(id, decision)
    await decision
    setTimeout(() => decisions.delete(id), 60_000).unref()
  }
}

function originIn(said: JsonRecord): Pick<Wish, 'pages' | 'isLeaving'> {
  return { pages: textsIn(said, 'pages'), isLeaving: said.isLeaving === true }
}

function wishIn(said: JsonRecord): Wish {
  const request = requestIn(recordIn(said, 'request'))
  return { ...originIn(said), isByClock: said.isByClock === true, request }
}

/** As the automation server's scripts tell it. */
export function requestIn(said: JsonRecord): SentRequest {
  return {
    method: textIn(said, 'method'),
    url: textIn(said, 'url'),
    kind: textIn(said, 'kind'),
    body: textIn(said, 'body'),
    to: textIn(said, 'to'),
    rest: textIn(said, 'rest'),
    isPlain: said.isPlain === true,
    isInside: said.isInside === true,
    isForPart: said.isForPart === true,
    isUnheeded: said.isUnheeded === true,
    isWork: said.isWork === true,
  }
}
