import { isRecord, type JsonRecord, parseJson, recordsIn, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText, splitSections } from '../session/answerSections.ts'

/** Where a browser was left, and what it forgets when it closes. */
export interface Visit {
  readonly url: string
  /** Those cookies that last as long as the browser runs: most sites keep a sign-in in one. */
  readonly cookies: readonly JsonRecord[]
}

/** The automation server's tool that runs the scripts below. No agent is offered it. */
export const RUN_SCRIPT = 'browser_run_code_unsafe'

const LOOK = `async context => {
  const cookies = await context.cookies()
  return { url: context.pages().at(-1).url(), cookies: cookies.filter(({ expires }) => expires === -1) }
}`

export const READ_VISIT = `page => (${LOOK})(page.context())`

/** Opens a browser as it was left. */
export function returnTo({ url, cookies }: Visit): string {
  return `async page => {
    await page.context().addCookies(${JSON.stringify(cookies)})
    // One that doesn't load says so itself.
    await page.goto(${JSON.stringify(url)}).catch(() => {})
  }`
}

/**
 * Opens a page for the user alone. The server no longer listens to what happens there: it would note what pages log,
 * and keep back their dialogs and file choosers.
 */
export function showToUser(visit: Visit): string {
  return `async page => {
    const leaveAlone = each => {
      for (const event of ['console', 'pageerror', 'filechooser', 'dialog']) each.removeAllListeners(event)
      // Without anybody who listens, dialogs would be dismissed.
      each.on('dialog', () => {})
    }
    leaveAlone(page)
    page.context().on('page', leaveAlone)
    await (${returnTo(visit)})(page)
  }`
}

/** Ends with the window, and tells how it was left; `isDone` of its browser ends it sooner. */
export const UNTIL_CLOSED = `async page => {
  const context = page.context()
  let isOpen = true
  context.on('close', () => { isOpen = false })
  const first = await (${LOOK})(context)
  let last = first
  while (isOpen && !context.isDone && context.pages().length > 0) {
    await new Promise(resolve => setTimeout(resolve, 250))
    last = await (${LOOK})(context).catch(() => last)
  }
  // In order, so that it keeps what sites stored.
  await context.close().catch(() => {})
  return { ...last, isChanged: JSON.stringify(first) !== JSON.stringify(last) }
}`

export const BE_DONE = 'page => { page.context().isDone = true }'

/** What a script above gave. */
export function visitIn({
  content,
  isError,
}: McpToolResult): (Visit & { readonly isChanged: boolean }) | undefined {
  const result = splitSections(answerText(content)).find(({ title }) => title === 'Result')
  const value = isError ? undefined : parseJson(result?.lines.join('\n') ?? '')
  if (!isRecord(value)) return undefined
  return {
    url: textIn(value, 'url'),
    cookies: recordsIn(value, 'cookies'),
    isChanged: value.isChanged === true,
  }
}
