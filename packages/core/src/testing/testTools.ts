import type { ToolContext, ToolDescriptor, ToolInput, ToolProvider, ToolResult } from '../tools/contract.ts'
import type { ActionClass, ActionDraft } from '../types/action.ts'

type Given = Partial<ToolDescriptor> & {
  readonly class?: ActionClass
  readonly action?: Partial<ActionDraft>
  readonly run?: (input: ToolInput, ctx: ToolContext) => ToolResult | Promise<ToolResult>
}

interface TestTool {
  readonly descriptor: ToolDescriptor
  readonly run: NonNullable<Given['run']>
}

/** A tool that only looks and answers "ok", unless the test says otherwise. */
export function testTool(name: string, { class: actionClass, action, run, ...given }: Given = {}): TestTool {
  const isReading = (actionClass ?? 'observe') === 'observe'
  return {
    run: run ?? (() => answer('ok')),
    descriptor: {
      name,
      title: name,
      description: `What ${name} does.`,
      inputSchema: { type: 'object' },
      provider: 'test',
      category: 'files',
      background: true,
      readOnly: isReading,
      idempotent: isReading,
      timeoutMs: 60_000,
      classify: () => ({
        class: actionClass ?? 'observe',
        summary: `Use ${name}`,
        targets: [],
        consequential: false,
        reversible: true,
        needsForeground: false,
        ...action,
      }),
      ...given,
    },
  }
}

export function answer(text: string, more: Partial<ToolResult> = {}): ToolResult {
  return { ok: true, content: [{ type: 'text', text }], sideEffect: 'none', untrusted: false, ...more }
}

export class TestTools implements ToolProvider {
  readonly id = 'test'
  readonly title = 'Test'
  readonly #tools: readonly TestTool[]
  readonly #descriptors: readonly ToolDescriptor[]

  constructor(tools: readonly TestTool[]) {
    this.#tools = tools
    this.#descriptors = tools.map(tool => tool.descriptor)
  }

  async start(): Promise<void> {}

  async stop(): Promise<void> {}

  status() {
    return {
      id: this.id,
      title: this.title,
      state: 'ready',
      detail: '',
      toolCount: this.#tools.length,
    } as const
  }

  list(): readonly ToolDescriptor[] {
    return this.#descriptors
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    const tool = this.#tools.find(tool => tool.descriptor.name === name)
    if (!tool) throw new Error(`There is no tool ${name}.`)
    return tool.run(input, ctx)
  }
}
