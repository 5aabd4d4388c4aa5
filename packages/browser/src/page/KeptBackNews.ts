import { summaryAlone } from '@velmora/core/tools'
import type { KnownEntry, ToldStep } from '../session/Entries.ts'
import type { Entry } from '../session/Entry.ts'
import { clipText } from '../tools/browserTool.ts'
import type { KeptBack } from '../trial/HeldStep.ts'

interface News {
  readonly kind: KeptBack | 'gaveUp' | 'gaveUpUnasked' | 'gaveUpSignedInAnew' | 'sentInstead'
  readonly step: ToldStep | undefined
  /** What had been entered on the page by then, and goes when that is opened anew. */
  readonly entered?: readonly KnownEntry[]
}

/** What the agent has yet to hear of things that never went out, each with the step that they were for. */
export class KeptBackNews {
  #news: readonly News[] = []

  add(kind: News['kind'], step: ToldStep | undefined, entered: readonly KnownEntry[] = []): void {
    this.#news = [...this.#news, { kind, step, entered }]
  }

  /** The user agreed to what they had refused, or to something else in its place, or did it themselves. */
  withdraw({ id }: Pick<ToldStep, 'id'>, written: readonly Entry[] = []): void {
    const isWrittenOver = ({ ref }: Entry) => written.some(entry => entry.ref === ref)
    this.#news = this.#news.filter(({ kind, step, entered = [] }) => {
      const own = entered.filter(isOwnOf(step))
      const isSettled = step?.id === id || (own.length > 0 && own.every(isWrittenOver))
      return kind !== 'refused' || !isSettled
    })
  }

  /** What never happened, though nobody said no to it. The rest doesn't matter at the end. */
  takeInVain(): string | undefined {
    const inVain = this.#news.find(({ kind }) => kind.startsWith('gaveUp'))
    this.#news = []
    return inVain && textOf(inVain)
  }

  /** For a step that may have opened the page anew already, as the agent does once it hears that the user said no. */
  take(isOpenedAnew: boolean): readonly string[] {
    const texts = this.#news.map(each => textOf(each, isOpenedAnew))
    this.#news = []
    return texts
  }
}

function textOf({ kind, step, entered = [] }: News, isOpenedAnew = false): string {
  const named = step ? ` (${summaryAlone(step.action)})` : ''
  switch (kind) {
    case 'refused':
      return `Nothing of the step that the user did not agree to${named} was sent, so whatever it was to change or delete is as before.${isOpenedAnew ? '' : MAY_SHOW_IT}${toEnterAgain(entered.filter(entry => !isOwnOf(step)(entry)))}`
    case 'refusedRest':
      return `Of an earlier step${named}, only what the user had agreed to was sent, and not the rest. To see how things are, open the page anew.`
    case 'gaveUp':
      return `The user agreed to what the page wanted to send for an earlier step${named}, but it had given up by then, so that was not sent, though the page may show it as done. Open it anew with browser_navigate, and repeat that step if it is still needed.`
    case 'gaveUpSignedInAnew':
      return `The user agreed to what the page wanted to send for an earlier step${named}, but somebody had signed in or out there by then, so that was not sent, though the page may show it as done. Open it anew with browser_navigate, and repeat that step if it is still needed.`
    case 'sentInstead':
      return `What the user agreed to for an earlier step${named} went out only after the page had stopped waiting for them, so it can't show what became of it, and whatever it would have sent after that for the same step did not go out. Open it anew with browser_navigate to see how things are. Do not repeat what is done; if something is missing, do only that.`
    case 'gaveUpUnasked':
      return `What the page wanted to send for an earlier step${named} had to wait for the user, and the page gave it up before they had decided. It was not sent, though the page may show it as done: open it anew with browser_navigate, and repeat that step if it is still needed.`
  }
}

const MAY_SHOW_IT =
  ' The page may show it as done all the same: open it anew with browser_navigate before you go on.'

/** Whether a step entered something itself: of a refused one, the user doesn't want just that. */
function isOwnOf(step: ToldStep | undefined): (entry: KnownEntry) => boolean {
  return entry => step !== undefined && entry.step === step
}

/** Many a page closes its dialog, though nothing was saved, and the user mostly wants a part of it otherwise. */
function toEnterAgain(entered: readonly KnownEntry[]): string {
  const told = entered
    .slice(-MAX_ENTERED)
    .map(({ label, value }) => (label ? `${quoted(label)}: ${quoted(value)}` : quoted(value)))
  return told.length > 0
    ? ` What was entered there is gone then. Enter again what is still wanted: ${told.join(', ')}.`
    : ''
}

const MAX_ENTERED = 20
const MAX_TEXT = 200

function quoted(text: string): string {
  return JSON.stringify(clipText(text, MAX_TEXT))
}
