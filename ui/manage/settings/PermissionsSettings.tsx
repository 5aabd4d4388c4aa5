import type { OperatorView } from '../../../src/shared/bridge/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { useReload } from '../../store/useReload.ts'
import { GrantList } from './GrantList.tsx'
import { RuleTable } from './RuleTable.tsx'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

export function PermissionsSettings() {
  const operator = useReload(() => velmora.getOperator())
  const rules = useReload(() => velmora.listRules())
  return (
    <SettingsPanel
      title="Permissions"
      lede="What Velmora may use without asking, and the standing rules that allow, ask or deny."
      error={operator.error ?? rules.error}
    >
      <SettingsSection
        anchor="grants"
        title="What Velmora may use"
        description="The default operator's allowed apps, folders and sites. Anything not listed is asked about the first time."
      >
        {operator.value ? (
          <Grants operator={operator.value} onChange={operator.take} />
        ) : (
          <p className="hint">Loading…</p>
        )}
      </SettingsSection>
      <SettingsSection
        anchor="rules"
        title="Permission rules"
        description="Standing rules that allow, ask or deny specific actions. Remove a rule to fall back to the defaults."
      >
        {!rules.value ? (
          <p className="hint">Loading…</p>
        ) : rules.value.length === 0 ? (
          <p className="hint">
            No rules. Velmora uses its built-in defaults: looking and navigating run; saving, running programs
            and anything consequential ask first.
          </p>
        ) : (
          <RuleTable rules={rules.value} onDeleted={rules.take} />
        )}
      </SettingsSection>
    </SettingsPanel>
  )
}

function Grants(props: {
  readonly operator: OperatorView
  readonly onChange: (operator: OperatorView) => void
}) {
  // Where agents can't use the windows of programs, allowing one would promise something.
  const hasWindows = !useAppValue('providers').some(
    ({ id, state }) => id === 'desktop' && state === 'unsupported',
  )
  return (
    <>
      {(hasWindows || props.operator.grants.apps.length > 0) && <GrantList kind="apps" {...props} />}
      <GrantList kind="directories" {...props} />
      <GrantList kind="domains" {...props} />
    </>
  )
}
