import { messageOf } from '@velmora/ground'
import type { Grants } from '../policy/rules.ts'
import { matchAnyGlob } from '../policy/targets.ts'
import type { ModelToolSpec } from '../types/task.ts'
import type { ProviderStatus, ToolDescriptor, ToolProvider, UserPages } from './contract.ts'
import { compileInputCheck, type InputCheck, type Validation } from './inputCheck.ts'

export const TOOL_NAME = /^[A-Za-z0-9_-]{1,64}$/

export interface RegisteredTool {
  readonly tool: ToolDescriptor
  readonly provider: ToolProvider
}

/**
 * Holds the tool providers and decides which of their tools exist. Names that differ only in letter case are
 * duplicates, because grants and rules don't regard it and one grant must never cover two tools.
 */
export class ToolRegistry {
  readonly #providers = new Map<string, ToolProvider>()
  readonly #checks = new WeakMap<ToolDescriptor['inputSchema'], InputCheck>()
  #problems: string[] = []

  constructor(providers: readonly ToolProvider[] = []) {
    for (const provider of providers) this.addProvider(provider)
  }

  addProvider(provider: ToolProvider): void {
    if (this.#providers.has(provider.id)) {
      throw new Error(`Tool provider "${provider.id}" is already registered.`)
    }
    this.#providers.set(provider.id, provider)
  }

  removeProvider(id: string): void {
    this.#providers.delete(id)
  }

  providers(): ToolProvider[] {
    return [...this.#providers.values()]
  }

  /** Of the tools that open pages, if there are any. */
  userPages(): UserPages | undefined {
    return this.providers().find(({ userPages }) => userPages)?.userPages
  }

  statuses(): ProviderStatus[] {
    return this.providers().map(provider => provider.status())
  }

  all(): ToolDescriptor[] {
    return this.#scan().map(({ tool }) => tool)
  }

  /** Why the most recent scan left tools out. */
  problems(): string[] {
    return [...this.#problems]
  }

  /** Letter case counts here, unlike in grants. */
  resolve(name: string): RegisteredTool | undefined {
    if (!TOOL_NAME.test(name)) return undefined
    const folded = name.toLowerCase()
    for (const provider of this.#providers.values()) {
      const tool = toolsOf(provider, []).find(tool => tool.name.toLowerCase() === folded)
      // A later one would be its duplicate.
      if (tool) return tool.name === name ? { tool, provider } : undefined
    }
    return undefined
  }

  /** The only tools a model may be offered. */
  forGrants(grants: Pick<Grants, 'tools'>): ToolDescriptor[] {
    return this.all().filter(tool => matchAnyGlob(tool.name, grants.tools))
  }

  toModelSpecs(tools: readonly ToolDescriptor[]): ModelToolSpec[] {
    return tools.map(({ name, description, inputSchema }) => ({ name, description, inputSchema }))
  }

  validate(tool: ToolDescriptor, input: unknown): Validation {
    let check = this.#checks.get(tool.inputSchema)
    if (!check) {
      try {
        check = compileInputCheck(tool.inputSchema, tool.category === 'connection')
      } catch (error) {
        return { ok: false, errors: `The tool's input schema is invalid: ${messageOf(error)}` }
      }
      this.#checks.set(tool.inputSchema, check)
    }
    return check(input)
  }

  /** Providers are asked every time, since their lists change while the program runs. */
  #scan(): RegisteredTool[] {
    const accepted: RegisteredTool[] = []
    const names = new Set<string>()
    this.#problems = []
    for (const provider of this.#providers.values()) {
      for (const tool of toolsOf(provider, this.#problems)) {
        const name = tool.name.toLowerCase()
        if (!TOOL_NAME.test(tool.name)) {
          this.#problems.push(`${provider.id}: invalid tool name "${tool.name}"`)
        } else if (names.has(name)) {
          this.#problems.push(`${provider.id}: duplicate tool name "${tool.name}" ignored`)
        } else {
          names.add(name)
          accepted.push({ tool, provider })
        }
      }
    }
    return accepted
  }
}

function toolsOf(provider: ToolProvider, problems: string[]): readonly ToolDescriptor[] {
  try {
    return provider.list()
  } catch (error) {
    problems.push(`${provider.id}: ${messageOf(error)}`)
    return []
  }
}
