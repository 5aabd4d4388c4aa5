import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import { AccountCard } from '../../account/AccountCard.tsx'
import { AiSourcePicker } from '../../account/AiSourcePicker.tsx'
import { accountSite } from '../../account/accountSite.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { useSettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { OwnKeySettings } from './OwnKeySettings.tsx'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

export function AccountSettings({ settings }: { readonly settings: SettingsView }) {
  const account = useAppValue('account')
  const { error, update } = useSettingsUpdate()
  return (
    <SettingsPanel
      title="Account and AI"
      lede={`${accountSite(account) ? 'Your Velmora account, and where' : 'Where'} the agent’s model runs: on this computer, or on your own Anthropic key.`}
      error={error}
    >
      <SettingsSection anchor="account" title="Account">
        <AccountCard />
      </SettingsSection>
      <SettingsSection anchor="ai-source" title="Model">
        <AiSourcePicker />
      </SettingsSection>
      {/* Set again only when the source changes: in between it stays as the user left it, also when a search leads here. */}
      <details className="disclosure" open={account?.aiSource === 'byok'}>
        <summary>Your own Anthropic key</summary>
        <OwnKeySettings settings={settings} update={update} />
      </details>
    </SettingsPanel>
  )
}
