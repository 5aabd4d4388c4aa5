import type { TimetableDescription } from '@velmora/core/types'
import { NumberInput, SegmentedControl, Select } from '../../kit/index.ts'
import { formatWhen } from '../../text/index.ts'
import { Choice } from '../ItemForm.tsx'
import {
  LAST_DATE,
  type TimetableForm,
  timetableToCron,
  WEEKDAY_NAMES,
  weekdayAskedFor,
} from './timetable.ts'

const PRESETS = [
  { value: 'weekdays', label: 'Weekdays' },
  { value: 'daily', label: 'Every day' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'monthly', label: 'Monthly' },
  { value: 'hourly', label: 'Hourly' },
  { value: 'custom', label: 'Custom' },
] as const

const WEEKS = [
  { value: '#1', label: 'First' },
  { value: '#2', label: 'Second' },
  { value: '#3', label: 'Third' },
  { value: '#4', label: 'Fourth' },
  { value: 'L', label: 'Last' },
  { value: 'date', label: 'By date' },
] as const

const DAYS = WEEKDAY_NAMES.map((label, day) => ({ value: String(day), label }))

/** When a schedule runs, with the words for it as they come from the scheduler. */
export function TimetableChoice({
  timetable,
  description,
  request,
  onChange,
}: {
  readonly timetable: TimetableForm
  readonly description: TimetableDescription | null
  /** What each run is to do, which may name a day of its own. */
  readonly request: string
  readonly onChange: (timetable: TimetableForm) => void
}) {
  const asked = weekdayAskedFor(request)
  const { preset, day } = timetable
  const mayFit = preset === 'custom' || preset === 'monthly' || (preset === 'weekly' && day === asked)
  const isOther = asked !== undefined && !mayFit
  const choosePreset = (preset: TimetableForm['preset']) => {
    // The user goes on from what was chosen before.
    const cron = preset === 'custom' ? timetableToCron(timetable) : timetable.cron
    onChange({ ...timetable, preset, cron, ...(preset === 'weekly' && { day: asked ?? day }) })
  }
  return (
    <Choice
      label="When"
      control={
        <SegmentedControl label="Timetable" value={preset} options={PRESETS} onChange={choosePreset} />
      }
    >
      <div className="timetable">
        <p className={description?.ok === false ? 'error-note' : 'hint'} aria-live="polite">
          {inWords(description)}
        </p>
        {isOther && (
          <p className="hint">
            The request says {WEEKDAY_NAMES[asked]}.{' '}
            <button
              type="button"
              className="link"
              onClick={() => onChange({ ...timetable, preset: 'weekly', day: asked })}
            >
              Run it every {WEEKDAY_NAMES[asked]}
            </button>
          </p>
        )}
        <PresetFields timetable={timetable} onChange={onChange} />
      </div>
    </Choice>
  )
}

function PresetFields({
  timetable,
  onChange,
}: {
  readonly timetable: TimetableForm
  readonly onChange: (timetable: TimetableForm) => void
}) {
  const { preset, time, minute, day, week, date, cron } = timetable
  if (preset === 'custom')
    return (
      <input
        className="text-field code"
        aria-label="Cron expression"
        placeholder="minute hour day month weekday"
        spellCheck={false}
        value={cron}
        onChange={event => onChange({ ...timetable, cron: event.target.value })}
      />
    )
  if (preset === 'hourly')
    return (
      <span className="timetable-fields">
        at minute
        <NumberInput
          label="Minute"
          value={minute}
          range={[0, 59]}
          onChange={minute => onChange({ ...timetable, minute })}
        />
      </span>
    )
  return (
    <span className="timetable-fields">
      {preset === 'monthly' && (
        <Select
          label="Which day of the month"
          value={week}
          options={WEEKS}
          onChange={week => onChange({ ...timetable, week })}
        />
      )}
      {preset === 'monthly' && week === 'date' && (
        <NumberInput
          label="Date"
          value={date}
          range={[1, LAST_DATE]}
          onChange={date => onChange({ ...timetable, date })}
        />
      )}
      {(preset === 'weekly' || (preset === 'monthly' && week !== 'date')) && (
        <Select
          label="Day"
          value={String(day)}
          options={DAYS}
          onChange={day => onChange({ ...timetable, day: Number(day) })}
        />
      )}
      <input
        type="time"
        className="text-field time-field"
        aria-label="Time"
        value={time}
        onChange={event => event.target.value && onChange({ ...timetable, time: event.target.value })}
      />
    </span>
  )
}

function inWords(timetable: TimetableDescription | null): string {
  if (!timetable) return '…'
  if (!timetable.ok) return timetable.error
  const next = timetable.next ? formatWhen(timetable.next) : 'never'
  return `${timetable.description}. Next: ${next} (this computer's time).`
}
