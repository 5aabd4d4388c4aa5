import { stopShortcutText } from '../app/stopShortcut.ts'
import { SettingRow, Switch } from '../kit/index.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { systemName } from '../text/index.ts'
import { type SettingStepProps, Step } from './Step.tsx'

/** What closing the window means, and how everything is stopped. */
export function TrayStep({ error, update, onNext }: SettingStepProps) {
  const { settings, info } = useAppStore()
  const stopKeys = stopShortcutText(settings)
  const hasTray = settings?.hasTray !== false
  const switches = [
    {
      setting: 'keepRunningInBackground',
      label: 'Keep running when I close the window',
      hint: 'Off means closing the window quits Velmora (it asks first if a task is working).',
    },
    {
      setting: 'launchAtLogin',
      label: `Start Velmora when I sign in${systemName(info) === 'Windows' ? ' to Windows' : ''}`,
      hint: hasTray ? 'It starts quietly in the tray.' : 'It shows its window soon after.',
    },
  ] as const
  return (
    <Step
      id="tray"
      title="Closing is not quitting"
      lede={
        <>
          {hasTray
            ? 'Close the window and Velmora keeps going in the tray, next to the clock, so tasks and schedules can finish. To quit, use Quit in the tray icon’s menu.'
            : 'Close the window, and Velmora asks whether to quit or to keep going in the taskbar, so that tasks and schedules can finish.'}{' '}
          {stopKeys ? (
            <>
              <kbd>{stopKeys}</kbd> stops all automation from anywhere.
            </>
          ) : (
            `${hasTray ? 'The same menu' : '“Stop all” in the window'} stops all automation.`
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
