import type { Effort } from '@velmora/core/types'
import { type FormEvent, useState } from 'react'
import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import {
  ConfirmButton,
  ErrorNote,
  Notice,
  Select,
  type SelectProps,
  SettingRow,
  StatusLabel,
  showWhole,
  takeFocus,
} from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { appStore, useAppValue } from '../../store/useAppStore.ts'
import type { SettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { SettingsSection } from './SettingsPanel.tsx'

const EFFORT_OPTIONS: SelectProps<Effort>['options'] = [
  { value: 'low', label: 'Low — fastest and cheapest' },
  { value: 'medium', label: 'Medium — balanced (recommended)' },
  { value: 'high', label: 'High — more careful' },
  { value: 'xhigh', label: 'Extra high' },
  { value: 'max', label: 'Max — most thorough, slowest' },
]

/** The user's own key for Anthropic, and how the default operator uses it. */
export function OwnKeySettings({
  settings,
  update,
}: {
  readonly settings: SettingsView
  readonly update: SettingsUpdate['update']
}) {
  return (
    <SettingsSection
      anchor="model-key"
      title="Key and model"
      description="Used when “Your own Anthropic key” is chosen above. It stays on this computer."
    >
      <AnthropicKey />
      <SettingRow
        label="Model"
        hint="The model the default operator uses."
        control={<span className="code">{settings.model}</span>}
      />
      <SettingRow
        label="Effort"
        hint="How much thinking each step gets. Higher is more careful and costs more."
        control={
          <Select
            label="Effort"
            value={settings.effort}
            options={EFFORT_OPTIONS}
            onChange={effort => update({ effort })}
          />
        }
      />
    </SettingsSection>
  )
}

function AnthropicKey() {
  const apiKey = useAppValue('apiKey')
  const [keyText, setKeyText] = useState('')
  const [replacing, setReplacing] = useState(false)
  const { busy, error, act } = useAction()
  const stored = apiKey?.source === 'stored'

  const replace = (open: boolean) => {
    setReplacing(open)
    // What was typed must not become part of the next key, unseen.
    setKeyText('')
  }
  const save = (event: FormEvent) => {
    event.preventDefault()
    const key = keyText.trim()
    if (!key) return
    act(async () => {
      // Until Anthropic has accepted the new one, the old one stays.
      const check = await velmora.checkApiKey(key)
      if (!check.ok) throw new Error(check.message)
      appStore.setApiKey(await velmora.setApiKey(key))
      replace(false)
    })
  }
  const clear = (close: () => void) =>
    act(async () => {
      appStore.setApiKey(await velmora.clearApiKey())
      close()
    })
  return (
    <div className="key-block">
      <div className="setting-label">Anthropic API key</div>
      {stored && (
        <div className="actions">
          <StatusLabel info={{ label: 'Key set', tone: 'ok' }} />
          <span className="code">{apiKey.hint}</span>
          <button
            type="button"
            className="button small end"
            disabled={busy}
            onClick={() => act(() => replace(!replacing))}
          >
            {replacing ? 'Keep current key' : 'Replace'}
          </button>
          <ConfirmButton
            label="Clear"
            confirmLabel="Yes, clear"
            className="button small danger"
            disabled={busy}
            onConfirm={clear}
          />
        </div>
      )}
      {apiKey?.source === 'environment' && (
        <p className="hint">
          Using <span className="code">ANTHROPIC_API_KEY</span> from the environment (
          <span className="code">{apiKey.hint}</span>). A key saved here takes precedence.
        </p>
      )}
      {(!stored || replacing) && (
        <form ref={replacing ? showWhole : undefined} className="entry-form" onSubmit={save}>
          <input
            ref={replacing ? takeFocus : undefined}
            className="text-field code"
            type="password"
            aria-label="Anthropic API key"
            placeholder="sk-ant-…"
            autoComplete="off"
            spellCheck={false}
            value={keyText}
            onChange={event => setKeyText(event.target.value)}
          />
          <button type="submit" className="button" disabled={busy || !keyText.trim()}>
            {busy ? 'Checking…' : 'Save key'}
          </button>
        </form>
      )}
      <ErrorNote error={error} />
      <p className="hint">
        Stored encrypted with {apiKey?.storage.label ?? 'your system’s secure storage'}. It is never shown
        again and is only ever sent to Anthropic.
      </p>
      {apiKey && !apiKey.storage.available && (
        <Notice tone="attention">Secure storage is not available right now, so a key cannot be saved.</Notice>
      )}
      {apiKey?.problem && <Notice tone="attention">{apiKey.problem}</Notice>}
    </div>
  )
}
