import { type FormEvent, useState } from 'react'
import type { GrantChange, OperatorView } from '../../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, SettingRow, singlePress } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useAttempt } from '../../store/useAttempt.ts'

type GrantKind = GrantChange['kind']

interface GrantTexts {
  readonly title: string
  readonly hint: string
  /** An example of what can be typed; folders are chosen instead. */
  readonly placeholder?: string
  readonly empty: string
}

const GRANT_KINDS: Readonly<Record<GrantKind, GrantTexts>> = {
  apps: {
    title: 'Apps',
    hint: 'Programs it may use without asking first.',
    placeholder: 'notepad.exe',
    empty: 'No apps yet.',
  },
  directories: {
    title: 'Folders',
    hint: 'Folders whose files it may read without asking first. It asks before it changes anything there.',
    empty: 'No folders yet.',
  },
  domains: {
    title: 'Sites',
    hint: 'Websites it may visit without asking first. *.example.com covers all of its subdomains.',
    placeholder: 'example.com',
    empty: 'No sites yet.',
  },
}

interface GrantListProps {
  readonly kind: GrantKind
  readonly operator: OperatorView
  readonly onChange: (operator: OperatorView) => void
}

/** The apps, folders or sites that the default operator may use, each removable, and a way to add one. */
export function GrantList({ kind, operator, onChange }: GrantListProps) {
  const { title, hint, placeholder, empty } = GRANT_KINDS[kind]
  const [entry, setEntry] = useState('')
  const { error, attempt } = useAttempt()
  const changing = useAction(attempt)
  const choosing = useAction(attempt)
  const entries = operator.grants[kind]

  const change = (op: GrantChange['op'], value: string) =>
    changing.act(async () => {
      onChange(await velmora.updateOperatorGrants({ kind, op, value }))
      if (op === 'add') setEntry('')
    })
  const addEntry = (event: FormEvent) => {
    event.preventDefault()
    if (entry.trim()) change('add', entry.trim())
  }
  const addFolder = () =>
    choosing.act(async () => {
      const folder = await velmora.chooseDirectory()
      if (folder) await change('add', folder)
    })
  return (
    <div className="grant-list">
      <SettingRow
        label={title}
        hint={hint}
        control={
          kind === 'directories' ? (
            <button type="button" className="button" disabled={changing.busy} onClick={addFolder}>
              Choose a folder…
            </button>
          ) : (
            <form className="entry-form" onSubmit={addEntry}>
              <input
                className="text-field"
                aria-label={`Add to ${title.toLowerCase()}`}
                placeholder={placeholder}
                autoComplete="off"
                spellCheck={false}
                value={entry}
                onChange={event => setEntry(event.target.value)}
              />
              <button type="submit" className="button" disabled={changing.busy || !entry.trim()}>
                Add
              </button>
            </form>
          )
        }
      />
      {entries.length === 0 ? (
        <p className="hint">{empty}</p>
      ) : (
        <ul aria-label={title} {...singlePress}>
          {entries.map(each => (
            <li key={each} className="chip" title={each}>
              <span className="grow">{each}</span>
              <button
                type="button"
                className="chip-remove"
                aria-label={`Remove ${each}`}
                disabled={changing.busy}
                onClick={() => change('remove', each)}
              >
                <Icon name="x" size={12} />
              </button>
            </li>
          ))}
        </ul>
      )}
      <ErrorNote error={error} />
    </div>
  )
}
