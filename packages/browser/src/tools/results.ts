import { resolve } from 'node:path'
import { advised, asProblem, failure, type Problem, type ToolResult } from '@velmora/core/tools'
import { isRecord, type Json, type JsonRecord, textIn } from '@velmora/ground'
import { defaultFromServerResult, type McpToolResult } from '@velmora/mcp'
import { isBlankPage, sameSite, siteOf } from '../session/addresses.ts'
import type { AnswerFacts, PageState } from '../session/BrowserSession.ts'
import { NO_OPTION, NO_TEXT } from './actScripts.ts'
import { HOLDS_MORE } from './rewriteScript.ts'
import { COVERED } from './unlessCovered.ts'
import { withoutEntries } from './withoutEntries.ts'
import { HOLDS_OTHER } from './writingScript.ts'

/** What a tool adds to its result. */
export interface ResultExtras {
  readonly data?: JsonRecord
  readonly verification?: NonNullable<ToolResult['verification']>
  /** Why the step did nothing, though the server calls it done. */
  readonly error?: string | Problem | undefined
  /** Gives the server's text as the model gets it. */
  readonly show?: (text: string) => string
}

/** The result of one step: the server's words as data, everything else in Velmora's own. */
export function buildResult(
  raw: McpToolResult,
  facts: AnswerFacts,
  page: PageState,
  readOnly: boolean,
  { data, verification, error: refusal, show = text => text }: ResultExtras,
): ToolResult {
  const { content } = defaultFromServerResult(raw, readOnly)
  const shown = (text: string) => show(facts.isError ? withoutEntries(text) : text)
  const error = facts.isError ? friendlyError(facts) : refusal
  return {
    ok: error === undefined,
    content: content.map(part =>
      part.type === 'text' ? { ...part, text: shown(withoutColours(part.text)) } : part,
    ),
    data: { ...pageData(page), ...data },
    ...(error !== undefined && asProblem(error)),
    sideEffect: readOnly || refusal !== undefined ? 'none' : sideEffectOf(facts),
    ...(verification && { verification }),
    untrusted: true,
  }
}

/** A click whose answer didn't come in time may have bought something all the same. */
function sideEffectOf({ isError, text }: AnswerFacts): ToolResult['sideEffect'] {
  if (!isError) return 'applied'
  return TIMEOUT.test(text) && /- performing \w+ action/.test(text) ? 'unknown' : 'none'
}

export function pageData(page: PageState): JsonRecord {
  if (page.kind !== 'page') return { pageState: page.kind, url: null, title: null }
  const { url, title, httpStatus } = page
  return { pageState: 'page', url, title, ...(httpStatus && { httpStatus }) }
}

/** What `pageData` says of the page's address, or the address of a page that was never shown. */
export function addressInData(data: Json): string | null | undefined {
  if (!isRecord(data) || !('pageState' in data)) return undefined
  // One that asks for a name and password before it shows anything was never there.
  return textIn(data, 'url') || textIn(data, 'requestedUrl') || null
}

/** For a step that was judged, or agreed to, as the page was then. */
export function changedPage(page: PageState, change: string, outcome: string): ToolResult {
  const next = 'Take a new snapshot, then repeat the step if it still applies.'
  return {
    ...failure(advised(`${change} since the page was last read, so ${outcome}.`, next)),
    data: pageData(page),
  }
}

/** The file that a step saved. */
export function writtenFile(facts: AnswerFacts, outputDir: string): string | null {
  const lines = facts.sections.find(({ title }) => title === 'Result')?.lines ?? []
  for (const line of lines) {
    const path = /^- \[[^\]]*\]\(([^)]+)\)$/.exec(line)?.[1]
    if (path) return resolve(outputDir, path)
  }
  return null
}

const TIMEOUT = /Timeout (\d+)ms exceeded/

export function loadTimedOut({ isError, text }: AnswerFacts): { readonly loadTimedOut?: true } {
  return isError && TIMEOUT.test(text) ? { loadTimedOut: true } : {}
}

/** Whether an address gave a file in place of a page, so that the tab still shows what it did. */
export function isDownload({ page, sections }: AnswerFacts): boolean {
  const opened = page !== null && !isBlankPage(page.url)
  return !opened && downloadsIn(sections).some(line => line.startsWith('- Downloading'))
}

/** What the server tells of files that begin to come or have come. */
export function downloadsIn(sections: AnswerFacts['sections']): readonly string[] {
  const events = sections.find(({ title }) => title === 'Events')?.lines ?? []
  return events.filter(line => /^- Download(?:ing|ed) file /.test(line))
}

/** Whether the page that opened is the one that was asked for. */
export function verifyNavigation(
  requested: string | null,
  page: PageState,
): NonNullable<ToolResult['verification']> {
  const verdict = (passed: boolean, detail: string) => ({ passed, method: 'final-url', detail })
  if (page.kind === 'blank') {
    return verdict(false, 'The browser shows a blank page, not the requested address.')
  }
  if (page.kind === 'unknown') return verdict(false, 'Velmora could not confirm which page opened.')
  const site = siteOf(page.url)
  if (requested === null) {
    return verdict(false, `Velmora could not compare the open page on ${site} with the request.`)
  }
  const status = page.httpStatus?.slice(0, 3) ?? ''
  if (/^[45]/.test(status)) return verdict(false, `${site} answered with HTTP ${status}.`)
  const wanted = siteOf(requested)
  if (!sameSite(requested, page.url)) {
    return verdict(false, `The site redirected from ${wanted} to ${site}; the open page is on ${site}.`)
  }
  if (wanted !== site) {
    return verdict(true, `The open page is on ${site}, after a redirect from ${wanted} (the same site).`)
  }
  return verdict(true, `The open page is on ${site}, the requested site.`)
}

export const ASKS_FIRST = advised(
  'A dialog or file chooser is open on the page.',
  'Answer it with browser_handle_dialog or browser_file_upload first.',
)

export const GREYED_OUT = advised(
  'The element is greyed out, so nothing was pressed.',
  'See what the page still waits for, such as a field that is empty.',
)

export const NOTHING_ASKED = 'There is no dialog or file chooser open for this tool to answer.'

/** What the server's failures mean for the model, in this order. */
const FAILURES: readonly (readonly [RegExp, (found: string) => string | Problem])[] = [
  [
    /Browser "([a-z-]+)" is not installed|Chromium distribution '([a-z-]+)' is not found|Failed to launch ([a-z-]+) because executable doesn't exist/,
    name =>
      `The browser Velmora is set to use (${name}) is not installed on this computer. Choose another browser in Velmora's settings; Velmora does not install browsers itself.`,
  ],
  [
    /element is outside of the viewport/,
    () =>
      advised(
        'The element is out of sight.',
        'Many a button shows only while the mouse is over its row: use browser_hover on a text there, then repeat the step.',
      ),
  ],
  [/element is not enabled(?![\s\S]*performing \w+ action)/, () => GREYED_OUT],
  [TIMEOUT, ms => `The browser gave up waiting after ${wholeSeconds(Number(ms))} seconds.`],
  [
    /Ref ((?:f\d+)?e\d+) not found|"aria-ref=(\w+)" does not match any elements/,
    ref =>
      advised(
        `Element ${ref} is not in the current page snapshot.`,
        'Take a new snapshot and use a ref from it.',
      ),
  ],
  [/does not handle the modal state/, () => ASKS_FIRST],
  [/No dialog visible|can only be used when there is related modal state/, () => NOTHING_ASKED],
  [
    /No file chooser visible/,
    () => advised('There is no file chooser open.', 'Click the file field on the page first.'),
  ],
  [
    /net::ERR_INVALID_AUTH_CREDENTIALS/,
    () =>
      advised(
        'The site asks for a name and password before it shows anything.',
        'Ask the user to sign in: your question offers them the page.',
      ),
  ],
  [/net::(ERR_[A-Z_]+)/, code => `The page could not be loaded (${code}).`],
  [
    /Element is not a <select> element/,
    () =>
      advised(
        'This is no plain drop-down.',
        'Click it, then click the option in the list that opens. Where none fits, type into it.',
      ),
  ],
  [
    /Element is not an <input>|Not a checkbox or radio button/,
    () => advised('This is no field of that kind.', 'Click it, and see in a new snapshot what that does.'),
  ],
  [
    new RegExp(`${COVERED}: (.*)`),
    names =>
      advised(
        `A dialog lies over the element${names ? ` ("${names}")` : ''}, so nothing was pressed.`,
        'Answer or close the dialog first.',
      ),
  ],
  [
    new RegExp(NO_OPTION),
    () =>
      advised(
        'The list has no such option, so nothing was chosen.',
        'Use one as a new snapshot shows it. Where it leaves some out, pass the ref of the list to see them all.',
      ),
  ],
  [
    new RegExp(NO_TEXT),
    () =>
      advised(
        'Only a button could be clicked there, so nothing was pressed.',
        'Take a new snapshot, and click what you mean by its own ref.',
      ),
  ],
  [
    new RegExp(HOLDS_MORE),
    () =>
      advised(
        'It holds more than it shows, so it was left as it is.',
        'Click into it, and change it by keys.',
      ),
  ],
  [
    new RegExp(HOLDS_OTHER),
    () =>
      advised(
        'The editor shows something else than was entered.',
        'Read it in a new snapshot or screenshot before you go on.',
      ),
  ],
  [/did not change its state/, () => 'Clicking it did not change it.'],
  [/File access denied/, () => 'The browser was not allowed to read that file.'],
  [
    /Either time, text or textGone must be provided/,
    () => advised('', 'Give a time to wait, a text to wait for, or a text to wait to disappear.'),
  ],
  [/No open pages available/, () => advised('No page is open.', 'Open an address first.')],
]

export function friendlyError({ sections, text }: AnswerFacts): string | Problem {
  const section = sections.find(({ title }) => title === 'Error')
  const source = withoutColours(section ? section.lines.join('\n') : text)
  for (const [pattern, sentence] of FAILURES) {
    const found = pattern.exec(source)
    if (found) return sentence(found.slice(1).find(Boolean) ?? '')
  }
  return 'The browser reported an error; the details are in the result.'
}

export function wholeSeconds(ms: number): number {
  return Math.max(1, Math.round(ms / 1_000))
}

const ANSI = /\u001b\[[\d;]*[A-Za-z]/g

function withoutColours(text: string): string {
  return text.replace(ANSI, '')
}
