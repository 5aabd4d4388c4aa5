import { useRef } from 'react'
import { capitals } from './capitals.ts'
import type { ServerSetting } from './setupForm.ts'

interface ServerSettingsProps {
  readonly settings: readonly ServerSetting[]
  /** What was typed of the hidden ones, by their ids. */
  readonly typed: Readonly<Record<number, string>>
  readonly onChange: (settings: readonly ServerSetting[]) => void
  readonly onType: (typed: Readonly<Record<number, string>>) => void
}

/** What a server is told by its environment besides its token, each with its name. */
export function ServerSettings({ settings, typed, onChange, onType }: ServerSettingsProps) {
  const change = (id: number, fields: Partial<ServerSetting>) =>
    onChange(settings.map(setting => (setting.id === id ? { ...setting, ...fields } : setting)))
  const added = useRef<number>(undefined)
  const add = () => {
    const id = Math.max(-1, ...settings.map(setting => setting.id)) + 1
    added.current = id
    onChange([...settings, { id, name: '', value: '', isHidden: false, isStored: false }])
  }
  return (
    <fieldset className="field server-settings">
      <legend>Other settings of the server (optional)</legend>
      {settings.map(({ id, name, value, isHidden, isStored }, index) => {
        const which = name || `setting ${index + 1}`
        return (
          <div key={id}>
            <input
              ref={field => {
                if (!field || added.current !== id) return
                added.current = undefined
                field.focus()
              }}
              className="text-field code"
              aria-label={`Name of setting ${index + 1}`}
              placeholder="MAIL_HOST"
              autoComplete="off"
              spellCheck={false}
              value={name}
              onChange={event => change(id, { name: capitals(event), isStored: false })}
            />
            <input
              className="text-field code"
              aria-label={`Value of ${which}`}
              type={isHidden ? 'password' : 'text'}
              placeholder={isHidden && isStored ? 'Stored: type to replace it' : ''}
              autoComplete="off"
              spellCheck={false}
              value={isHidden ? (typed[id] ?? '') : value}
              onChange={({ target }) =>
                isHidden ? onType({ ...typed, [id]: target.value }) : change(id, { value: target.value })
              }
            />
            <label>
              <input
                type="checkbox"
                aria-label={`Hide ${which}`}
                checked={isHidden}
                onChange={({ target }) => {
                  if (target.checked && value) onType({ ...typed, [id]: value })
                  change(id, { isHidden: target.checked, value: '', isStored: false })
                }}
              />
              Hidden
            </label>
            <button
              type="button"
              className="button small quiet"
              aria-label={`Remove ${which}`}
              onClick={() => onChange(settings.filter(setting => setting.id !== id))}
            >
              Remove
            </button>
          </div>
        )
      })}
      <button type="button" className="button small" onClick={add}>
        Add a setting
      </button>
    </fieldset>
  )
}
