import { Icon, StatusDot } from '../kit/index.ts'
import { settingsRoute } from '../manage/settings/settingsSections.ts'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { modelSummary } from './modelSummary.ts'

/** What runs tasks, or how the model on this computer is doing; it leads to where that can be changed. */
export function ModelChip() {
  const { ai, node, account, apiKey } = useAppStore()
  const { label, isAboutKey, ...lamp } = modelSummary(ai, node, runsOnOwnKey(account) ? apiKey : null)
  return (
    <button
      type="button"
      className="chip model-chip"
      onClick={() => appStore.go(isAboutKey ? settingsRoute('model') : { view: 'models' })}
    >
      <StatusDot {...lamp} />
      <span className="grow">{label}</span>
      <Icon name="chevron-right" size={14} />
    </button>
  )
}
