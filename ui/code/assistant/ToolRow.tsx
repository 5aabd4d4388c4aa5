import type { CodeToolStep } from '../../../src/shared/bridge/index.ts'
import { Icon, type IconName, StatusDot } from '../../kit/index.ts'
import type { StatusInfo } from '../../text/index.ts'
import { ignoreFailure } from '../ignoreFailure.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'

interface Props {
  readonly tool: CodeToolStep
  readonly chatId: string | null
  readonly api: WorkbenchApi
}

/** One thing that the agent does, or asks to do. */
export function ToolRow({ tool, chatId, api }: Props) {
  const { path, title, output, state } = tool
  if (state === 'needs_approval' && chatId) return <CommandQuestion tool={tool} chatId={chatId} api={api} />
  const lamp = LAMPS[state]
  const isLong = output !== null && (output.length > 24 || output.includes('\n'))
  const row = (
    <>
      {lamp ? <StatusDot {...lamp} /> : <Icon name={iconOf(tool.name)} size={15} />}
      <span className="grow" title={title}>
        {title}
      </span>
      {lamp && <span className="hidden-text">{lamp.label}</span>}
      {output !== null && !isLong && <span className="tool-output">{output}</span>}
    </>
  )
  const line = path ? (
    <button type="button" className="row tool-row" onClick={() => ignoreFailure(api.open(path))}>
      {row}
    </button>
  ) : (
    <div className="row tool-row">{row}</div>
  )
  return (
    <>
      {line}
      {isLong && <p className="tool-problem">{output}</p>}
    </>
  )
}

/** The approval covers the whole command, so all of it is shown. */
function CommandQuestion({ tool, chatId, api }: Props & { readonly chatId: string }) {
  const command = tool.title.replace(/^Run /, '')
  const answer = (allow: boolean) => {
    // The question goes away with its answer.
    api.writeToAi()
    ignoreFailure(velmora.code('approve', { chatId, toolId: tool.id, allow }))
  }
  return (
    <section className="tool-ask" aria-label="Needs your approval">
      <p>
        <StatusDot tone="attention" lit />
        <span>
          Run <code>{command}</code>
        </span>
      </p>
      <div className="actions">
        <button type="button" className="button small" onClick={() => answer(true)}>
          Run
        </button>
        <button type="button" className="button small quiet" onClick={() => answer(false)}>
          Skip
        </button>
      </div>
    </section>
  )
}

const LAMPS: Readonly<Partial<Record<CodeToolStep['state'], StatusInfo>>> = {
  running: { label: 'running', tone: 'live', lit: true, pulse: true },
  needs_approval: { label: 'needs your approval', tone: 'attention', lit: true },
  failed: { label: 'failed', tone: 'danger' },
  denied: { label: 'skipped', tone: 'idle' },
}

function iconOf(name: string): IconName {
  if (name === 'run_command') return 'terminal'
  if (name === 'search') return 'search'
  if (name === 'list_files') return 'folder'
  return /edit|write/.test(name) ? 'sparkle' : 'file'
}
