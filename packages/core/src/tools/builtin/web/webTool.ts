import { textIn } from '@velmora/ground'
import { asksBefore } from '../../../leaving/asksBefore.ts'
import type { Sending } from '../../../leaving/ReadTexts.ts'
import { targetsOutsideGrants } from '../../../policy/grants.ts'
import type { ActionDraft } from '../../../types/action.ts'
import type { ToolContext, ToolDescriptor, ToolInput, ToolResult } from '../../contract.ts'
import { recordSchema } from '../../schema.ts'
import type { Resolve } from './address.ts'
import { type FetchedPage, safeFetch } from './safeFetch.ts'
import type { WebFetch } from './webClient.ts'

/** How the tools reach the web. */
export interface WebAccess {
  readonly fetch: WebFetch
  readonly resolve: Resolve
}

interface WebTool {
  readonly descriptor: ToolDescriptor
  /** What it throws becomes the tool's error. */
  readonly run: (input: ToolInput, ctx: ToolContext, web: WebAccess) => Promise<ToolResult>
}

interface Given extends Pick<WebTool, 'run'>, Pick<ToolDescriptor, 'name' | 'title' | 'description'> {
  readonly required: string
  readonly properties: Readonly<Record<string, object>>
  readonly action: (input: ToolInput) => Pick<ActionDraft, 'summary' | 'targets'>
  /** What it tells whom, where that isn't just the address in its input. */
  readonly sends?: (input: ToolInput) => Sending
}

export function webTool({ run, required, properties, action, sends, ...given }: Given): WebTool {
  const descriptor: ToolDescriptor = {
    ...given,
    inputSchema: recordSchema([required], properties),
    provider: 'web',
    category: 'browser',
    background: true,
    readOnly: true,
    idempotent: true,
    timeoutMs: 30_000,
    classify(input, { carries }) {
      const draft: ActionDraft = {
        ...action(input),
        class: 'observe',
        consequential: false,
        reversible: true,
        needsForeground: false,
      }
      return asksBefore(draft, carries?.(sends?.(input) ?? textIn(input, 'url')))
    },
  }
  return { descriptor, run }
}

export const URL_SCHEMA = { type: 'string', minLength: 4, maxLength: 2_000 }

/**
 * The action of a tool that reads the page at the address in its input. The user judges the address as it is asked
 * for: written in other letters or with line breaks inside, one host can look like another.
 */
export function pageAction(what: string, input: ToolInput): Pick<ActionDraft, 'summary' | 'targets'> {
  const given = textIn(input, 'url')
  const url = URL.canParse(given) ? new URL(given).href : given
  return { summary: `${what} ${hostName(url)}`, targets: [{ kind: 'url', value: url }] }
}

export function hostName(url: string): string {
  return (URL.canParse(url) && new URL(url).hostname) || url.slice(0, 120)
}

/** Fetches the page at the address in a tool's input. */
export async function fetchPage(input: ToolInput, ctx: ToolContext, web: WebAccess): Promise<FetchedPage> {
  const fetch: WebFetch = (url, init) => {
    // The policy has judged the first address, but not where the page redirects to.
    const isRefused =
      ctx.grants.scope === 'strict' && targetsOutsideGrants([{ kind: 'url', value: url }], ctx.grants).length
    if (isRefused) throw new Error(`This agent is not allowed to read "${hostName(url)}".`)
    return web.fetch(url, init)
  }
  const page = await safeFetch(textIn(input, 'url'), { ...web, fetch, signal: ctx.signal })
  if (page.status >= 400) throw new Error(`The page answered ${page.status}.`)
  return page
}
