import type { ObservationStatus } from '@velmora/core/types'
import { useState } from 'react'
import { ErrorNote, showWhole, takeFocus } from '../../kit/index.ts'
import { storageName } from '../../store/storageName.ts'
import { useAction } from '../../store/useAction.ts'
import { useAppStore } from '../../store/useAppStore.ts'

/** Goes up with every change of what the user agrees to below. */
const WORDING_VERSION = 1

export function ObservationConsent({
  status: { retentionDays },
  onCancel,
}: {
  readonly status: ObservationStatus
  readonly onCancel: () => void
}) {
  const storage = storageName(useAppStore(), 'Windows’ protected storage')
  const [agreed, setAgreed] = useState(false)
  const { busy, error, act } = useAction()
  return (
    <div ref={showWhole} className="card consent">
      <h3 ref={takeFocus} tabIndex={-1}>
        Let Velmora learn which programs you use?
      </h3>
      <p>
        To suggest automations that fit how you work, Velmora can note{' '}
        <strong>which program is in front and for how long</strong> — for example “Excel, 09:05–09:40”.
        Nothing else.
      </p>
      <ul>
        <li>
          <strong>Recorded:</strong> the program’s name, its kind (email, spreadsheets…), and the time. Window
          titles only if you turn that on later — and then with addresses, numbers and links removed.
        </li>
        <li>
          <strong>Never recorded:</strong> what you type, screen contents, screenshots, the clipboard, files,
          or anything in password managers, sign-in and security prompts, banking or payment pages, and
          private browsing windows. Nothing while your screen is locked or you are away.
        </li>
        <li>
          <strong>Stays on this computer,</strong> encrypted with a key in {storage}. It is never sent to the
          model or anywhere else; you decide what (if anything) becomes part of your profile.
        </li>
        <li>
          <strong>Kept {retentionDays} days,</strong> then deleted. You can see everything recorded, leave out
          programs or kinds of programs, pause at any time (also from the tray), turn it off, and delete
          everything in one click.
        </li>
      </ul>
      <label className="check">
        <input
          type="checkbox"
          aria-label="I agree to activity observation"
          checked={agreed}
          onChange={event => setAgreed(event.target.checked)}
        />
        I understand, and I want Velmora to note which programs I use.
      </label>
      <ErrorNote error={error} />
      <div className="actions">
        <button
          type="button"
          className="button primary"
          disabled={!agreed || busy}
          onClick={() => act(() => velmora.consentObservation(WORDING_VERSION))}
        >
          Turn on observation
        </button>
        <button type="button" className="button quiet" onClick={() => act(onCancel)}>
          Not now
        </button>
      </div>
    </div>
  )
}
