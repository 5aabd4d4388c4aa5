import { TERMINAL_PROGRAMS, TERMINAL_TOOL } from '@velmora/core/types'
import { useState } from 'react'
import type { ToolView } from '../../../src/shared/bridge/index.ts'
import { Icon } from '../../kit/index.ts'
import { CheckList } from './CheckList.tsx'
import { isPattern, matchesToolPattern } from './toolGrants.ts'

interface ToolChoicesProps {
  readonly tools: readonly ToolView[]
  /** Names of tools, and patterns over them. */
  readonly grants: readonly string[]
  readonly onChange: (grants: readonly string[]) => void
}

/** Connections bring their own tools, and the others belong to every agent that needs them. */
const NOT_CHOSEN_HERE: readonly string[] = ['task', 'agents', 'connection']

/** The tools that an agent may use, by family. */
export function ToolChoices({ tools, grants, onChange }: ToolChoicesProps) {
  const offered = tools.filter(({ category }) => !NOT_CHOSEN_HERE.includes(category))
  const groups = [...new Set(offered.map(({ group }) => group))]
  // A tool that is gone can't be unticked either.
  const isGone = (grant: string) => tools.length > 0 && !tools.some(({ name }) => name === grant)
  const patterns = grants.filter(grant => grant !== 'task_*' && (isPattern(grant) || isGone(grant)))
  return (
    <fieldset className="tool-groups">
      <legend>Tools it may use</legend>
      {groups.map(group => (
        <ToolGroup
          key={group}
          group={group}
          tools={offered.filter(tool => tool.group === group)}
          grants={grants}
          onChange={onChange}
        />
      ))}
      {patterns.length > 0 && (
        <div className="chips">
          <span className="hint">Also granted by pattern:</span>
          {patterns.map(pattern => (
            <button
              key={pattern}
              type="button"
              className="chip code"
              title="Remove this pattern"
              onClick={() => onChange(grants.filter(grant => grant !== pattern))}
            >
              {pattern}
              <Icon name="x" size={12} />
            </button>
          ))}
        </div>
      )}
      <p className="hint">Task control (finish, ask you, progress notes) is always included.</p>
    </fieldset>
  )
}

/** Open from the start when something in it is ticked. */
function ToolGroup({ group, tools, grants, onChange }: ToolChoicesProps & { readonly group: string }) {
  const patterns = grants.filter(isPattern)
  const byPattern = (name: string) => patterns.some(pattern => matchesToolPattern(name, pattern))
  const [open] = useState(() => tools.some(({ name }) => grants.includes(name) || byPattern(name)))
  return (
    <details className="disclosure" open={open}>
      <summary>{group}</summary>
      <CheckList
        options={tools.map(({ name, title }) => ({
          value: name,
          label: name === TERMINAL_TOOL ? `${title} (${TERMINAL_PROGRAMS.join(', ')})` : title,
          title: name,
          fixed: !grants.includes(name) && byPattern(name),
        }))}
        chosen={grants}
        onChange={onChange}
      />
    </details>
  )
}
