import { Icon } from '../../kit/index.ts'
import { runsOnOwnKey } from '../../store/ownKey.ts'
import { storageName } from '../../store/storageName.ts'
import { appStore, useAppStore } from '../../store/useAppStore.ts'
import { ObservationCard } from '../observation/ObservationCard.tsx'
import { SettingsPanel, SettingsSection } from './SettingsPanel.tsx'

export function PrivacySettings() {
  const snapshot = useAppStore()
  const { account } = snapshot
  const local = account !== null && !runsOnOwnKey(account)
  const protection = storageName(snapshot, 'Windows’ protection')
  return (
    <SettingsPanel
      title="Privacy & observation"
      lede="What stays on this computer, what goes to Anthropic, and the optional “Learn from how I work”."
    >
      <SettingsSection anchor="data" title="Where your data goes">
        <ul className="facts">
          <li>
            <Icon name="monitor" />
            Tasks, settings, your work profile and anything observed are kept on this computer.
          </li>
          <li>
            <Icon name="lock" />
            Your model key is encrypted with {protection} and sent only to Anthropic.
          </li>
          <li>
            <Icon name="globe" />
            Websites that you sign in to for a task stay signed in on this computer, in Velmora’s own browser,
            until you sign out there.
          </li>
          <li>
            <Icon name={local ? 'cpu' : 'external'} />
            {local
              ? 'Tasks run on a model on this computer: Anthropic gets neither the request nor what is read along the way.'
              : 'To do a task, Velmora sends Anthropic the request and what it reads along the way. Your work profile is sent only when you ask for more ideas.'}
          </li>
        </ul>
        <p className="hint">
          What Velmora knows about your work — and can forget — is in{' '}
          <button type="button" className="link" onClick={() => appStore.go({ view: 'profile' })}>
            Your profile
          </button>
          .
        </p>
      </SettingsSection>
      <ObservationCard />
    </SettingsPanel>
  )
}
