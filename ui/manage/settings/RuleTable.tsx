import type { PolicyRule } from '@velmora/core/types'
import { ConfirmButton, ErrorNote, StatusLabel } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import type { StatusInfo } from '../../text/index.ts'
import { describeRule } from './describeRule.ts'

interface RuleTableProps {
  readonly rules: readonly PolicyRule[]
  /** Takes the rules that are left. */
  readonly onDeleted: (rules: readonly PolicyRule[]) => void
}

export function RuleTable({ rules, onDeleted }: RuleTableProps) {
  return (
    <table className="rule-table">
      <thead>
        <tr>
          <th>Effect</th>
          <th>Applies to</th>
          <th>Where</th>
          <th>Set by</th>
          <td />
        </tr>
      </thead>
      <tbody>
        {rules.map(rule => (
          <RuleRow key={rule.id} rule={rule} onDeleted={onDeleted} />
        ))}
      </tbody>
    </table>
  )
}

function RuleRow({ rule, onDeleted }: { readonly rule: PolicyRule } & Pick<RuleTableProps, 'onDeleted'>) {
  const { error, act } = useAction()
  const { what, scope } = describeRule(rule)
  return (
    <tr>
      <td>
        <StatusLabel info={effectLabel(rule)} />
      </td>
      <td>
        <span className="code">{what}</span>
        {rule.note && <p className="hint">{rule.note}</p>}
      </td>
      <td className="code">{scope}</td>
      <td>{setBy(rule)}</td>
      <td>
        <ConfirmButton
          label="Remove…"
          confirmLabel="Delete"
          onConfirm={() => act(async () => onDeleted(await velmora.deleteRule(rule.id)))}
        />
        <ErrorNote error={error} />
      </td>
    </tr>
  )
}

function effectLabel({ effect }: PolicyRule): StatusInfo {
  switch (effect) {
    case 'allow':
      return { label: 'Allow', tone: 'ok' }
    case 'ask':
      return { label: 'Ask first', tone: 'attention' }
    default:
      return { label: 'Deny', tone: 'danger' }
  }
}

function setBy({ source }: PolicyRule): string {
  switch (source) {
    case 'workflow':
      return 'Workflow'
    case 'user':
      return 'You'
    default:
      return 'Default'
  }
}
