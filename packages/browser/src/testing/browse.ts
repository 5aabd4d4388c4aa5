import { sampleAction, sampleTask, toolContext } from '@velmora/core/testing'
import type { ToolContext, ToolInput } from '@velmora/core/tools'
import { temporaryFolder } from '@velmora/ground/testing'
import { onTestFinished } from 'vitest'
import { createBrowserProvider } from '../createBrowserProvider.ts'
import type { BrowserOptions } from '../launch/BrowserOptions.ts'
import { type Pages, startLocalSite } from './localSite.ts'
import { realBrowser } from './realBrowser.ts'

/** The real automation server and the real browser on a local site, with steps that run as the engine would run them. */
export async function browse(
  more: Partial<BrowserOptions> = {},
  pages: Pages = {},
  given: Pick<ToolContext, 'carries'> = {},
) {
  const folder = temporaryFolder()
  const site = await startLocalSite(pages)
  const provider = createBrowserProvider({ ...realBrowser(folder), ...more })
  onTestFinished(async () => {
    await provider.stop()
    await site.close()
  })
  await provider.start()
  let calls = 0

  /** The steps of one task. */
  function stepsOf(taskId: string) {
    let snapshot = ''
    const contextFor = (signal?: AbortSignal) => ({
      ...toolContext({}, signal),
      ...given,
      task: sampleTask(taskId),
      toolCallId: `call ${calls++}`,
    })

    /** Asks about a step as the engine would, and gives what the user reads and what their approval starts. */
    async function ask(name: string, input: ToolInput, ctx = contextFor()) {
      const seen = await provider.foresee(`browser_${name}`, input, ctx)
      const details = seen.possible ? (seen.details ?? []) : []
      const approved = { action: sampleAction(), details, requestedAt: new Date().toISOString() }
      const approve = () => provider.execute(`browser_${name}`, input, { ...ctx, approved })
      return { seen, reads: details.map(({ label, value }) => `${label}: ${value}`), approve }
    }

    /** Runs a step as the engine would once it is approved. */
    async function step(name: string, input: ToolInput = {}, signal?: AbortSignal) {
      const ctx = contextFor(signal)
      const tool = provider.list().find(each => each.name === `browser_${name}`)
      const judge = () => tool?.classify(input, ctx)
      const action = judge()
      const result = await provider.execute(`browser_${name}`, input, ctx)
      const text = result.content.map(part => (part.type === 'text' ? part.text : part.mediaType)).join('\n')
      const again = () => ask(name, input, ctx)
      return { ...result, text, cls: action?.class, summary: action?.summary, judge, again }
    }
    return {
      ask,
      step,
      opens: (path: string) => step('navigate', { url: site.origin + path }),
      /** Reads the page and gives its text. */
      reads: async () => {
        snapshot = (await step('snapshot')).text
        return snapshot
      },
      /** The reference of what the latest snapshot shows so. */
      ref: (shown: string) => {
        const line = snapshot.split('\n').find(each => each.includes(shown))
        return /\[ref=(\w+)\]/.exec(line ?? '')?.[1] ?? `no ${shown}`
      },
    }
  }
  return { folder, site, provider, stepsOf, ...stepsOf('task') }
}
