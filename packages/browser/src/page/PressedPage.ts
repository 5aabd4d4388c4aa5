import type { ToolContext, ToolInput } from '@velmora/core/tools'
import type { Foreseer, Question, SeenPage } from '../foresight/Foreseer.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import type { ToldStep } from '../session/Entries.ts'
import type { BrowserMapping } from '../tools/browserTool.ts'
import type { Door } from '../trial/Door.ts'
import type { KeptBackNews } from './KeptBackNews.ts'
import type { PageServer } from './PageServer.ts'

/** A task's page, and what its steps have yet to cause. */
export interface PressedPage {
  /** Tells its tabs from those of other tasks. */
  readonly name: string
  readonly session: BrowserSession
  readonly server: PageServer
  readonly door: Door
  readonly foreseer: Foreseer
  readonly news: KeptBackNews
  /** What the user would have been asked about each step. */
  readonly questions: WeakMap<ToldStep, Question>
}

/** A step on it, as it was judged. */
export interface Step {
  readonly mapping: BrowserMapping
  readonly input: ToolInput
  readonly ctx: ToolContext
  readonly look: SeenPage
}
