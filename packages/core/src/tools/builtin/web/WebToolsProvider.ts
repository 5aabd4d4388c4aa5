import { messageOf, textIn } from '@velmora/ground'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { Foresight, ToolContext, ToolInput, ToolResult } from '../../contract.ts'
import { failure } from '../../failure.ts'
import { problemIn } from '../../problem.ts'
import { checkUrl, resolveHost } from './address.ts'
import { RedirectError } from './safeFetch.ts'
import { publicFetch } from './webClient.ts'
import { webLinks } from './webLinks.ts'
import { webRead } from './webRead.ts'
import { webSearch } from './webSearch.ts'
import type { WebAccess } from './webTool.ts'

const ANY_PUBLIC = '1.1.1.1'

const TOOLS = [webSearch, webRead, webLinks]

/** Research on the public web, without a browser. */
export class WebToolsProvider extends BuiltInProvider {
  readonly id = 'web'
  readonly title = 'Web research'
  protected readonly detail = 'Built in · no key needed'
  protected readonly tools = TOOLS.map(tool => tool.descriptor)
  readonly #web: WebAccess

  constructor({ fetch = publicFetch, resolve = resolveHost }: Partial<WebAccess> = {}) {
    super()
    this.#web = { fetch, resolve }
  }

  /** Goes by the address alone: looking up its host would already tell somebody of it. */
  async foresee(_name: string, input: ToolInput): Promise<Foresight> {
    const url = textIn(input, 'url')
    const problem = url && (await checkUrl(url, async () => [ANY_PUBLIC]).then(() => '', messageOf))
    return problem ? { possible: false, result: failure(problem) } : { possible: true }
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = TOOLS.find(({ descriptor }) => descriptor.name === name)
    if (!tool) return failure(`Unknown web tool "${name}".`)
    try {
      return await tool.run(input, ctx, this.#web)
    } catch (error) {
      // The engine knows why it stopped the call.
      if (ctx.signal.aborted) throw error
      // The model takes what isn't fenced for Velmora's own words.
      return { ...failure(problemIn(error)), untrusted: error instanceof RedirectError }
    }
  }
}
