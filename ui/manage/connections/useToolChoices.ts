import { useRef, useState } from 'react'
import type { Connection, ServerTool, ToolChoice } from '../../../src/shared/bridge/index.ts'
import { useAction } from '../../store/useAction.ts'
import type { Attempt } from '../../store/useAttempt.ts'

/** What was ticked or unticked, by the tool's name. */
type Ticks = Readonly<Record<string, Partial<ToolChoice>>>

/**
 * The tools as the user has chosen them so far. Ticks show at once and are saved one after another; those that come
 * while one is being saved go together.
 */
export function useToolChoices(
  connection: Connection,
  tools: readonly ServerTool[],
  attempt: Attempt['attempt'],
) {
  const { id } = connection
  const { busy, act } = useAction(attempt)
  const unsaved = useRef<Ticks>({})
  /** Laid over the connection's record until the next one comes. */
  const [ticked, setTicked] = useState<{ readonly on: Connection; readonly ticks: Ticks }>()

  const save = async () => {
    while (Object.keys(unsaved.current).length > 0) {
      const ticks = unsaved.current
      unsaved.current = {}
      // A choice holds both ticks of its tool, and the list on the screen may be older than the last change.
      const present = (await velmora.listConnections()).find(each => each.id === id)
      const latest = present?.config.method === 'mcp' ? present.config.tools : tools
      const choices = latest
        // Some servers publish more tools than a change may name.
        .filter(({ mcpName }) => ticks[mcpName])
        .map(({ mcpName, enabled, readOnly }) => ({ mcpName, enabled, readOnly, ...ticks[mcpName] }))
      await velmora.setConnectionTools(id, choices)
    }
  }
  const isShown = ticked && (busy || ticked.on === connection)
  const ticks = isShown ? ticked.ticks : {}
  return {
    tools: tools.map(tool => ({ ...tool, ...ticks[tool.mcpName] })),
    choose(mcpName: string, change: Partial<ToolChoice>) {
      unsaved.current = withTick(unsaved.current, mcpName, change)
      setTicked({ on: connection, ticks: withTick(ticks, mcpName, change) })
      void act(async () => {
        try {
          await save()
        } catch (error) {
          unsaved.current = {}
          setTicked(undefined)
          throw error
        }
      })
    },
  }
}

function withTick(ticks: Ticks, mcpName: string, change: Partial<ToolChoice>): Ticks {
  return { ...ticks, [mcpName]: { ...ticks[mcpName], ...change } }
}
