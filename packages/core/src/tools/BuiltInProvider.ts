import type {
  ProviderStatus,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolProvider,
  ToolResult,
} from './contract.ts'

/** Tools that are part of Velmora itself: there is nothing to start, so they are always ready. */
export abstract class BuiltInProvider implements ToolProvider {
  abstract readonly id: string
  abstract readonly title: string
  /** What its status says, in a few words. */
  protected abstract readonly detail: string
  protected abstract readonly tools: readonly ToolDescriptor[]

  async start(): Promise<void> {}

  async stop(): Promise<void> {}

  status(): ProviderStatus {
    const { id, title, detail, tools } = this
    return { id, title, state: 'ready', detail, toolCount: tools.length }
  }

  list(): readonly ToolDescriptor[] {
    return this.tools
  }

  abstract execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult>
}
