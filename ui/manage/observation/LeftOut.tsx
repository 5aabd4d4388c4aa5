import { EXCLUDED_APPS_LIST, OBSERVATION_CATEGORIES, type ObservationCategory } from '@velmora/core/types'
import { type FormEvent, useState } from 'react'
import { singlePress } from '../../kit/index.ts'
import { APP_CATEGORY_LABELS } from './appCategories.ts'
import type { ListChange } from './useExclusions.ts'

/** Which kinds of programs are never noted. */
export function LeftOutKinds({
  kinds,
  disabled,
  onChange,
}: {
  readonly kinds: readonly ObservationCategory[]
  readonly disabled: boolean
  readonly onChange: (change: ListChange<'categories'>) => void
}) {
  return (
    <fieldset>
      <legend>Leave out these kinds of programs</legend>
      <div className="kinds">
        {OBSERVATION_CATEGORIES.map(kind => (
          <label key={kind} className="check">
            <input
              type="checkbox"
              checked={kinds.includes(kind)}
              disabled={disabled}
              onChange={({ target: { checked } }) =>
                onChange(list => [...list.filter(each => each !== kind), ...(checked ? [kind] : [])])
              }
            />
            {APP_CATEGORY_LABELS[kind]}
          </label>
        ))}
      </div>
    </fieldset>
  )
}

/** Which programs are never noted, each of which can be taken back. */
export function LeftOutPrograms({
  programs,
  disabled,
  onAdd,
  onRemove,
}: {
  readonly programs: readonly string[]
  readonly disabled: boolean
  readonly onAdd: (change: ListChange<'apps'>) => Promise<void>
  readonly onRemove: (change: ListChange<'apps'>) => void
}) {
  const [program, setProgram] = useState('')
  const add = async (event: FormEvent) => {
    event.preventDefault()
    if (disabled || !program.trim()) return
    await onAdd(list => [...list, program])
    setProgram('')
  }
  return (
    <fieldset>
      <legend>Leave out these programs</legend>
      {programs.length > 0 && (
        <div className="programs" {...singlePress}>
          {programs.map(name => (
            <button
              key={name}
              type="button"
              className="chip"
              title="Stop leaving it out"
              onClick={() => onRemove(list => list.filter(each => each !== name))}
            >
              <span className="grow">{name}</span> ✕
            </button>
          ))}
        </div>
      )}
      <form className="entry-form" onSubmit={add}>
        <input
          className="text-field"
          aria-label="Program to leave out"
          placeholder="Program, e.g. spotify.exe"
          autoComplete="off"
          spellCheck={false}
          maxLength={EXCLUDED_APPS_LIST[1]}
          value={program}
          onChange={event => setProgram(event.target.value)}
        />
        <button type="submit" className="button" disabled={disabled || !program.trim()}>
          Leave out
        </button>
      </form>
    </fieldset>
  )
}
