import type { Connection, ServerTool } from '../../../src/shared/bridge/index.ts'
import type { Attempt } from '../../store/useAttempt.ts'
import { useToolChoices } from './useToolChoices.ts'

/** How long a description can be, in characters, to stand beside its tool. */
const SHORT = 60
/** Some hold pages of instructions for agents. */
const MAX_SHOWN = 300

interface ToolChoicesProps {
  readonly connection: Connection
  readonly tools: readonly ServerTool[]
  readonly disabled: boolean
  readonly attempt: Attempt['attempt']
}

/** Which of a server's tools agents may use, and which of these run without asking. */
export function ToolChoices({ connection, tools: stored, disabled, attempt }: ToolChoicesProps) {
  const { tools, choose } = useToolChoices(connection, stored, attempt)
  return (
    <section className="item-panel tool-choices" aria-label={`Tools of ${connection.service}`}>
      <p className="hint">
        Tools start off. “Only reads” tools run without asking; anything else asks you every time. Velmora
        cannot check what a server’s tool really does — choose “only reads” only when you know.
      </p>
      <ul className={tools.some(({ description }) => description.length > SHORT) ? 'long' : undefined}>
        {tools.map(({ mcpName, description, enabled, readOnly }) => (
          <li key={mcpName}>
            <span className="code">{mcpName}</span>
            <span className="hint" title={description.length > MAX_SHOWN ? description : undefined}>
              {description.length > MAX_SHOWN ? `${description.slice(0, MAX_SHOWN)}…` : description}
            </span>
            <label className="check">
              <input
                type="checkbox"
                aria-label={`Allowed: ${mcpName}`}
                disabled={disabled}
                checked={enabled}
                onChange={event => choose(mcpName, { enabled: event.target.checked })}
              />
              Allowed
            </label>
            <label className="check">
              <input
                type="checkbox"
                aria-label={`Only reads: ${mcpName}`}
                disabled={disabled || !enabled}
                checked={readOnly}
                onChange={event => choose(mcpName, { readOnly: event.target.checked })}
              />
              Only reads
            </label>
          </li>
        ))}
      </ul>
    </section>
  )
}
