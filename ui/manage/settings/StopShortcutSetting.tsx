import { type KeyboardEvent, useState } from 'react'
import type { SettingsView } from '../../../src/shared/bridge/index.ts'
import { KeyCombo, SettingRow } from '../../kit/index.ts'
import type { SettingsUpdate } from '../../store/useSettingsUpdate.ts'
import { shortcutLabel, shortcutProblem } from '../../text/index.ts'
import { acceleratorOf } from './acceleratorOf.ts'

interface StopShortcutSettingProps {
  readonly settings: SettingsView
  readonly update: SettingsUpdate['update']
}

/** The shortcut that stops everything, changed by pressing the new one. */
export function StopShortcutSetting({ settings, update }: StopShortcutSettingProps) {
  const { accelerator, registered, error } = settings.stopShortcut
  const [capturing, setCapturing] = useState(false)
  const [problem, setProblem] = useState<string | null>(null)

  const capture = (event: KeyboardEvent) => {
    // No press may do anything else, such as open the command palette.
    event.preventDefault()
    event.stopPropagation()
    const { code, ctrlKey, altKey, shiftKey, metaKey } = event
    if (code === 'Escape' && !ctrlKey && !altKey && !shiftKey && !metaKey) {
      setCapturing(false)
      setProblem(null)
      return
    }
    const pressed = acceleratorOf(event)
    if (!pressed) return
    const found = shortcutProblem(pressed)
    setProblem(found)
    if (found) return
    setCapturing(false)
    update({ stopShortcut: pressed })
  }
  return (
    <SettingRow
      label="Stop shortcut"
      hint={
        <>
          Pauses every task and turns automation off
          {registered ? (
            ', from anywhere on the computer. Active.'
          ) : (
            <>
              {' while this window is in front. '}
              {settings.hasTray && 'In other programs, use the tray icon’s menu. '}
              <span className="error-note">{error ?? 'Not registered.'}</span>
            </>
          )}
          {problem && <span className="error-note"> {problem}</span>}
        </>
      }
      control={
        <div className="actions">
          {!capturing && <KeyCombo keys={shortcutLabel(accelerator).split('+')} />}
          {/* One button, so that it has the focus from the press that starts it to the end. */}
          <button
            type="button"
            className="button"
            data-chooses-shortcut={capturing || undefined}
            onClick={() => setCapturing(true)}
            onKeyDown={capturing ? capture : undefined}
            onBlur={() => setCapturing(false)}
          >
            {capturing ? (
              <>
                Press the new shortcut… <kbd>Esc</kbd> cancels
              </>
            ) : (
              'Change'
            )}
          </button>
        </div>
      }
    />
  )
}
