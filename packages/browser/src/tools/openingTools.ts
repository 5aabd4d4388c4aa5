import { recordSchema, type ToolInput } from '@velmora/core/tools'
import { maskedAddress, numberIn, textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { classifyLink, readLinks } from '../consequence/classifyLink.ts'
import { judgeDevice } from '../consequence/judgeDevice.ts'
import { HARMLESS, mostSevere } from '../consequence/verdict.ts'
import { isBlankPage, normalizeNavigationUrl } from '../session/addresses.ts'
import { answerText } from '../session/answerSections.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import type { PageView } from '../session/PageReading.ts'
import {
  browserDraft,
  clipText,
  judgedDraft,
  type Prepared,
  pageTargets,
  type ToolSetting,
  type ViewingHands,
  type ViewingTool,
  where,
} from './browserTool.ts'
import { ASKS_FIRST, isDownload, loadTimedOut, verifyNavigation } from './results.ts'

/** Begins like a web address, or names no scheme at all: in "localhost:3000" a host stands before the colon. */
const WEB_ADDRESS_PATTERN = '^(?:[hH][tT][tT][pP][sS]?:|(?![a-zA-Z][a-zA-Z0-9+.-]*:(?![0-9])))\\S+$'

const ADDRESS = {
  type: 'string',
  minLength: 1,
  maxLength: 2_048,
  pattern: WEB_ADDRESS_PATTERN,
  description: 'Web address (http or https). Other kinds of address are refused.',
}

const ROOM_MS = 20_000

export function openPage({ session, navigationTimeoutMs }: ToolSetting): ViewingTool {
  return {
    name: 'browser_navigate',
    title: 'Open a web page',
    description:
      'Open a web address in the operator browser, a separate headless browser with its own profile. Only http and https addresses are allowed. The result shows the address and title of the page that opened; call browser_snapshot to see its content and get element refs.',
    inputSchema: recordSchema(['url'], { url: ADDRESS }),
    readOnly: false,
    idempotent: true,
    timeoutMs: navigationTimeoutMs + ROOM_MS,
    opensPage: true,
    runsAnywhere: true,
    classify: (input, view) => {
      const url = addressIn(input)
      return openingDraft(view, url, `Open ${clipText(maskedAddress(url), 200)}`)
    },
    prepare: async input => checkAddress(input),
    toServerArgs: input => ({ url: openable(input) ?? input.url }),
    run: async (input, hands) => {
      const { call, signInAgain, resultOf } = hands
      const args = { url: openable(input) }
      let answer: McpToolResult
      let count = 0
      do {
        count = await dismissDialogs(session, hands, count)
        answer = await call('browser_navigate', args)
        session.apply('browser_navigate', answer, input)
        // It may ask again as soon as it has an answer.
      } while (count > 0 && count <= MAX_DIALOGS && isHeld(session, args.url))
      const isIn = asksForLogin(answer) && (await signInAgain(textIn(args, 'url')))
      return resultOf(isIn ? await call('browser_navigate', args) : answer)
    },
    result: (input, facts) => {
      const requestedUrl = openable(input)
      const page = session.page()
      const asksFirst = isHeld(session, requestedUrl)
      const hasOpened = !facts.isError && !isLeaving(session) && !asksFirst && !isDownload(facts)
      return {
        data: { requestedUrl, ...loadTimedOut(facts) },
        ...(asksFirst && { error: ASKS_FIRST }),
        ...(hasOpened && { verification: verifyNavigation(requestedUrl, page) }),
      }
    },
  }
}

/** Some pages ask for ever. */
const MAX_DIALOGS = 5

/** What the page before asks no longer matters, but for what could be lost there. Counts what was asked. */
async function dismissDialogs(
  session: BrowserSession,
  { dismiss, endBrowser }: ViewingHands,
  asked: number,
): Promise<number> {
  for (let count = asked; ; count++) {
    if (session.modalState()?.dialog == null || isLeaving(session)) return count
    if (count === MAX_DIALOGS) {
      await endBrowser()
      return count + 1
    }
    const answer = await dismiss()
    session.apply('browser_handle_dialog', answer, {})
  }
}

/** Whether the page before asks if it may be left, which it is once that is answered. */
function isLeaving(session: BrowserSession): boolean {
  return session.modalState()?.dialog?.type === 'beforeunload'
}

/** Behind anything else that it asks, no address is opened. A new page may ask something, too. */
function isHeld(session: BrowserSession, url: string | null): boolean {
  const page = session.page()
  const isThere = page.kind === 'page' && page.url === url
  return session.modalState() !== null && !isLeaving(session) && !isThere
}

export function goBack({ navigationTimeoutMs }: ToolSetting): ViewingTool {
  return {
    name: 'browser_navigate_back',
    title: 'Go back',
    description: "Go back to the previous page in this tab's history. Take a new snapshot afterwards.",
    inputSchema: recordSchema([], {}),
    readOnly: false,
    idempotent: false,
    timeoutMs: navigationTimeoutMs + ROOM_MS,
    opensPage: true,
    classify: (_, view) => {
      const page = view.page()
      return browserDraft('navigate', `Go back from the page ${where(page)}`, pageTargets(page))
    },
    toServerArgs: () => ({}),
    result: (_, facts) => ({ data: loadTimedOut(facts) }),
  }
}

export function manageTabs({ navigationTimeoutMs }: ToolSetting): ViewingTool {
  return {
    name: 'browser_tabs',
    title: 'Manage tabs',
    description:
      'List the open tabs, open a new tab (optionally at a web address), switch to a tab by index, or close one. Element refs belong to one tab: take a new snapshot after switching or opening.',
    inputSchema: recordSchema(['action'], {
      action: { enum: ['list', 'new', 'select', 'close'] },
      index: {
        type: 'integer',
        minimum: 0,
        maximum: 99,
        description: 'Tab to switch to or close; close without an index closes the current tab.',
      },
      url: {
        ...ADDRESS,
        description: 'For "new": web address (http or https) to open in the new tab.',
      },
    }),
    readOnly: false,
    idempotent: false,
    timeoutMs: navigationTimeoutMs + ROOM_MS,
    opensPage: true,
    runsAnywhere: true,
    classify: classifyTabs,
    prepare: async input =>
      input.action === 'new' && input.url !== undefined ? checkAddress(input) : { ok: true, input },
    toServerArgs: tabArgs,
    run: async (input, { tabs, resultOf }) => resultOf(await tabs(tabArgs(input))),
    result: (_, facts) => ({ data: loadTimedOut(facts) }),
  }
}

function tabArgs(input: ToolInput): ToolInput {
  const url = input.action === 'new' ? openable(input) : null
  return {
    action: input.action,
    ...(input.index !== undefined && { index: input.index }),
    ...(url !== null && { url }),
  }
}

function classifyTabs(input: ToolInput, view: PageView) {
  const index = numberIn(input, 'index')
  switch (input.action) {
    case 'list':
      return browserDraft('observe', 'List the open browser tabs', [])
    case 'new': {
      if (!textIn(input, 'url')) return browserDraft('navigate', 'Open a new blank tab', [])
      const url = addressIn(input)
      return openingDraft(view, url, `Open ${clipText(maskedAddress(url), 200)} in a new tab`)
    }
    case 'select': {
      const url = index === undefined ? null : view.tabUrl(index)
      const targets =
        url === null || isBlankPage(url) ? [] : [{ kind: 'url' as const, value: maskedAddress(url) }]
      return browserDraft('navigate', `Switch to tab ${index ?? '(none given)'}`, targets)
    }
    default:
      return browserDraft('navigate', `Close ${index === undefined ? 'the current tab' : `tab ${index}`}`, [])
  }
}

/** Some addresses act when they are opened, as by a click on a link to them. */
function openingDraft(view: PageView, url: string, summary: string) {
  const links = view.linksAround(url)
  const { labels = [] } = links.find(link => link.url === url) ?? {}
  const onDevice = judgeDevice(
    url,
    links.map(link => link.url),
  )
  const around = readLinks(links)
  // "Add or delete members" leads to their list, if most links to that are called otherwise.
  const told = labels.filter(label => classifyLink({ url, labels: [label] }, around) !== HARMLESS)
  const names = told.length * 2 < labels.length ? [] : labels
  const verdict = mostSevere([classifyLink({ url, labels: names }, around), onDevice])
  return judgedDraft(verdict.cls === 'input' ? { cls: 'navigate', reason: '' } : verdict, summary, [
    { kind: 'url', value: maskedAddress(url) },
  ])
}

function checkAddress(input: ToolInput): Prepared {
  const address = normalizeNavigationUrl(textIn(input, 'url'))
  return address.ok ? { ok: true, input } : { ok: false, message: address.reason }
}

/** As the browser does before it shows anything. */
function asksForLogin({ isError, content }: McpToolResult): boolean {
  return isError && answerText(content).includes('net::ERR_INVALID_AUTH_CREDENTIALS')
}

/** The address that a step opens, in the form in which the browser gets it. */
function openable(input: ToolInput): string | null {
  const address = normalizeNavigationUrl(textIn(input, 'url'))
  return address.ok ? address.url : null
}

function addressIn(input: ToolInput): string {
  return openable(input) ?? textIn(input, 'url').trim()
}
