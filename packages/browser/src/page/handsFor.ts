import type { ToolInput, ToolResult } from '@velmora/core/tools'
import type { McpToolResult } from '@velmora/mcp'
import { toldByPress } from '../consequence/toldByPress.ts'
import type { Question } from '../foresight/Foreseer.ts'
import type { BrowserSession, PageState } from '../session/BrowserSession.ts'
import type { ToldStep } from '../session/Entries.ts'
import { leftAsItWas } from '../session/leftField.ts'
import { isChanged, isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import type { ActingHands, BrowserMapping } from '../tools/browserTool.ts'
import { type Door, isDone } from '../trial/Door.ts'
import { NOTHING, pressScript, REST_A_MOMENT } from '../trial/gateScripts.ts'
import { type HeldStep, requestsOf } from '../trial/HeldStep.ts'
import type { Press, Trust } from '../trial/Press.ts'
import type { JudgedRequest } from '../trial/SentRequest.ts'
import type { PressedPage, Step } from './PressedPage.ts'
import { readAgain } from './readPage.ts'
import { sendInstead } from './sendInstead.ts'

/** Shorter entries are words that stand in every text. */
const SHORTEST_TOLD = 12
/** As much as a page may send of a file without a question. */
const LONG_ENTRIES = 96

interface Pressing {
  readonly told: ToldStep
  readonly trust: Trust
  /** The user has agreed to what its page gave up sending. */
  readonly held?: HeldStep | undefined
  /** Has the user asked about what the page now wants to send. */
  readonly ask: (trust: Trust, asked: Omit<HeldStep, 'toolCallId'>) => ToolResult
}

/** What a tool presses a page with for a step: whatever the page then wants to send is asked about. */
export function handsFor(page: PressedPage, step: Step, { told, trust, held, ask }: Pressing): ActingHands {
  const { session, server, door } = page
  const { mapping, input, ctx, look } = step
  const { signal } = ctx
  const { timeoutMs } = mapping
  const resultOf = resultsOf(mapping, input)
  const call = (name: string, args: ToolInput) => server.call(name, args, { signal, timeoutMs })
  const written = writtenBy(step)
  const pressing = {
    step: told.id,
    owner: page.name,
    isTelling: written.typed.join('').length >= SHORTEST_TOLD,
    isTyping: written.isFilling && trust !== 'agreed',
  }
  const agreed = requestsOf(held)
  const question = questionOf(page, step, told)
  const press = async (trust: Trust, act: () => Promise<McpToolResult>): Promise<ToolResult> => {
    const entered = session.chain.entries().reduce((sum, { value }) => sum + value.length, 0)
    // While what was written there waits, a page that gives way to the next can't be looked at.
    if (trust === 'open' || entered >= LONG_ENTRIES) await question()
    const pressed = { ...pressFor(session, step, written, trust), step: told.id, told, agreed }
    const { answer, hasSentAgreed } = await door.press(pressed, act)
    if (held && agreed.length > 0 && !hasSentAgreed) return await sendInstead(page, held, step)
    const wanted = wantedFor(door, told)
    if (wanted.length > 0)
      return ask(trust, { question: await question(), wanted, hasSent: held?.hasSent || hasSentAgreed })
    // What the page shows now, the server only tells with another answer.
    return resultOf(isDone(answer) ? await call(RUN_SCRIPT, { code: NOTHING }) : answer)
  }
  return {
    isAgain: held !== undefined,
    view: look.view,
    resultOf,
    act: code => press(trust, () => call(RUN_SCRIPT, { code: pressScript(code, pressing) })),
    // It goes on with what opened the dialog.
    answer: (tool, args) =>
      press(trust === 'agreed' ? trust : 'open', async () => {
        const answer = await call(tool, args)
        // Behind another dialog, no script runs.
        const rest = answer.isError ? answer : await call(RUN_SCRIPT, { code: REST_A_MOMENT })
        return isDone(rest) ? rest : answer
      }),
    look: async () => {
      await readAgain(page, signal)
      return session
    },
  }
}

interface Written {
  /** What it presses or writes in. */
  readonly target: SnapshotElement | undefined
  readonly typed: readonly string[]
  readonly isFilling: boolean
}

function writtenBy({ mapping, input, look: { view } }: Step): Written {
  const { acting } = mapping
  return {
    target: acting?.usesFocus?.(input, view)
      ? view.focused()
      : view.element(mapping.refs?.(input).at(-1) ?? ''),
    typed: acting?.enters?.(input, view).map(({ value }) => value) ?? [],
    isFilling: acting?.isFilling?.(input) === true,
  }
}

/** What is known of a press as it is made, by which the door judges what the page sends. */
function pressFor(
  { chain }: BrowserSession,
  { mapping, ctx, look }: Step,
  { target, typed, isFilling }: Written,
  trust: Trust,
): Press {
  const page = look.view.page()
  return {
    trust,
    page,
    isFilling,
    ...(target && toldByPress(target, page)),
    typed,
    isText: isFilling && mapping.name !== 'browser_select_option' && typed.every(isWords),
    hasTicked: hasTicked(page),
    leaves: chain.last()?.leaves === true,
    leftAsItWas: leftAsItWas(chain.presses, trust === 'harmless'),
    ...(ctx.carries && { carries: ctx.carries }),
    ...(ctx.takesEffect && { takesEffect: ctx.takesEffect }),
    goesOut: request => chain.goesOut(request),
    keepsLook: () => chain.settleBox(),
  }
}

/** Gives what the user would have been asked about a step, who decides on the page as it was, whatever the step makes of it. */
function questionOf({ questions }: PressedPage, { look }: Step, told: ToldStep): () => Promise<Question> {
  // What the page sends later may have to be asked about, too.
  const { tell } = look
  if (tell && !questions.has(told))
    questions.set(told, {
      possible: true,
      get details() {
        return tell()
      },
    })
  let question: Question | undefined
  return async () => {
    question ??= (await look.ask?.()) ?? { possible: true }
    questions.set(told, question)
    return question
  }
}

export function wantedFor(door: Door, told: ToldStep): readonly JudgedRequest[] {
  return door.wanted.filter(({ step }) => step === told)
}

export function resultsOf(mapping: BrowserMapping, input: ToolInput): ActingHands['resultOf'] {
  return (answer, own = input, facts = undefined) => mapping.fromServerResult(answer, own, facts)
}

/** Other things that are entered, pages write down in many ways. */
function isWords(text: string): boolean {
  return /\p{L}{3}/u.test(text)
}

/** Whether boxes or switches were changed on a page, and nobody has agreed to that. */
function hasTicked(page: PageState): boolean {
  const elements = page.kind === 'page' ? page.reading?.elements.values() : undefined
  return [...(elements ?? [])].some(each => isOnOrOff(each) && isChanged(each))
}
