import { stopShortcutText } from '../app/stopShortcut.ts'
import { SettingRow, Switch } from '../kit/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { systemName } from '../text/index.ts'
import { type SettingStepProps, Step } from './Step.tsx'

/** What closing the window means, and how everything is stopped. */
export function TrayStep({ error, update, onNext }: SettingStepProps) {
  const { settings, info } = useAppStore()
  const stopKeys = stopShortcutText(settings)
  const switches = [
    {
      setting: 'keepRunningInBackground',
      label: 'Keep running when I close the window',
      hint: 'Off means closing the window quits Velmora (it asks first if a task is working).',
    },
    {
      setting: 'launchAtLogin',
      label: `Start Velmora when I sign in${systemName(info) === 'Windows' ? ' to Windows' : ''}`,
      hint: 'It starts quietly in the tray.',
    },
  ] as const
  return (
    <Step
      id="tray"
      title="Closing is not quitting"
      lede={
        <>
          Close the window and Velmora keeps going in the tray, next to the clock, so tasks and schedules can
          finish. To quit, use Quit in the tray icon’s menu.{' '}
          {stopKeys ? (
            <>
              <kbd>{stopKeys}</kbd> stops all automation from anywhere.
            </>
          ) : (
            'The same menu stops all automation.'
          )}
        </>
      }
      error={error}
      actions={
        <button type="button" className="button large primary" data-step-action onClick={onNext}>
          Continue
        </button>
      }
    >
      {settings && (
        <div className="card setting-list">
          {switches.map(({ setting, label, hint }) => (
            <SettingRow
              key={setting}
              label={label}
              hint={hint}
              control={
                <Switch
                  label={label}
                  checked={settings[setting]}
                  onChange={checked => update({ [setting]: checked })}
                />
              }
            />
          ))}
        </div>
      )}
    </Step>
  )
}
