import type { AgentView } from '@velmora/core/types'
import { useState } from 'react'
import type { Connection } from '../../../src/shared/bridge/index.ts'
import { useAction } from '../../store/useAction.ts'
import { ItemForm } from '../ItemForm.tsx'
import { CheckList } from './CheckList.tsx'
import { connectionOption, NO_CONNECTIONS } from './connectionOption.ts'

interface OperatorHandoffFormProps {
  readonly operator: AgentView
  readonly agents: readonly AgentView[]
  readonly connections: readonly Connection[]
  readonly onTouch: () => void
  readonly onDone: () => void
}

/** Which specialists the built-in operator may hand work to, and which connections it may use. */
export function OperatorHandoffForm(props: OperatorHandoffFormProps) {
  const { operator, agents, connections, onTouch, onDone } = props
  const { id, name, purpose, delegation } = operator
  const [targets, setTargets] = useState(delegation.canDelegateTo)
  const [accounts, setAccounts] = useState(operator.accounts)
  const { busy, error, act } = useAction()
  const specialists = agents.filter(({ builtIn }) => !builtIn)
  const touching = (set: (values: readonly string[]) => void) => (values: readonly string[]) => {
    onTouch()
    set(values)
  }
  const save = () =>
    act(async () => {
      const maxDepth = targets.length > 0 ? Math.max(1, delegation.maxDepth) : delegation.maxDepth
      await velmora.updateAgent(id, {
        name,
        purpose,
        delegation: { canDelegateTo: targets, maxDepth },
        accounts,
      })
      onDone()
    })
  return (
    <ItemForm
      label={`Specialists and connections of ${name}`}
      title={`Specialists ${name} may hand work to`}
      error={error}
      buttons={
        <>
          <button type="button" className="button primary" onClick={save}>
            Save
          </button>
          <button type="button" className="button quiet" disabled={busy} onClick={() => act(onDone)}>
            Cancel
          </button>
        </>
      }
    >
      {specialists.length === 0 && <p className="hint">Create a specialist first.</p>}
      <CheckList
        options={specialists.map(({ id, name, enabled }) => ({
          value: id,
          label: enabled ? name : `${name} (off — used once it is turned on)`,
        }))}
        chosen={targets}
        onChange={touching(setTargets)}
      />
      <h2>Connections {name} may use</h2>
      {connections.length === 0 && <p className="hint">{NO_CONNECTIONS}</p>}
      <CheckList
        options={connections.map(connectionOption)}
        chosen={accounts}
        onChange={touching(setAccounts)}
      />
      <p className="hint">Specialists it hands work to can use a connection only if both have it.</p>
    </ItemForm>
  )
}
