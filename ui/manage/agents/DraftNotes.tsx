import type { AgentDraft } from '@velmora/core/types'

/** What was cut from a drafted specialist, and when the user seems to want it to run. */
export function DraftNotes({ draft: { notes, suggestedSchedule } }: { readonly draft: AgentDraft }) {
  return (
    <>
      {notes.length > 0 && (
        <div className="draft-notes" role="note">
          <strong>Velmora narrowed the draft:</strong>
          <ul>
            {notes.map(note => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </div>
      )}
      {suggestedSchedule && (
        <p className="hint">
          Suggested timetable: <strong>{suggestedSchedule.description}</strong> — “{suggestedSchedule.prompt}
          ”. Create it in <span className="whole">Settings → Schedules</span> once this specialist has passed
          its test run.
        </p>
      )}
    </>
  )
}
