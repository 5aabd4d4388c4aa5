import { DEVICE_LIMITS, PIN_RANGE } from '@velmora/remote-host/types'
import { type FormEvent, type ReactNode, useState } from 'react'
import type { PushMode, RemoteStatus } from '../../../src/shared/bridge/index.ts'
import { accountSite } from '../../account/accountSite.ts'
import { ErrorNote, SegmentedControl, StatusLabel, takeFocus } from '../../kit/index.ts'
import { type Action, useAction } from '../../store/useAction.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { remoteStatusLabel } from './deviceLabels.ts'
import { PairingCode } from './PairingCode.tsx'
import { usePairing } from './usePairing.ts'
import { useStoredText } from './useStoredText.ts'

interface PartProps {
  readonly status: RemoteStatus
  readonly action: Action
}

/** How devices reach this computer, and how a new one is paired. */
export function RemoteControlCard({
  status,
  isMain,
}: {
  readonly status: RemoteStatus
  /** Nothing on the page is more urgent than to pair a device. */
  readonly isMain: boolean
}) {
  const action = useAction()
  const account = useAppValue('account')
  const { code, answered, start, dismiss } = usePairing(status)
  return (
    <article className="card item remote" aria-label="Remote control">
      <div className="item-head">
        <h2>Remote control</h2>
        <StatusLabel info={remoteStatusLabel(status)} />
      </div>
      <p className="hint">
        Velmora connects out to a relay — it never opens a network port.{' '}
        {accountSite(account)
          ? 'A device signed in to your account is allowed here once; any other device pairs with a code you confirm here.'
          : 'A device pairs with a code you confirm here.'}
      </p>
      {status.problem && <p className="error-note">{status.problem}</p>}
      {status.unreachable && (
        <p className="attention">
          The relay can’t be reached ({status.unreachable}). Check its address; Velmora keeps trying.
        </p>
      )}
      {code && <PairingCode code={code} onDone={dismiss} />}
      {status.running && !code && (
        <div className="actions">
          <button
            type="button"
            className={isMain ? 'button primary' : 'button'}
            data-anchor="pair-device"
            disabled={action.busy}
            onClick={() => action.act(start)}
          >
            Pair a device
          </button>
        </div>
      )}
      {answered && (
        <p className="hint" role="status">
          Pairing answered — the device is listed below if you approved it.
        </p>
      )}
      <div className="choices">
        <Relay status={status} action={action} />
        <Pin status={status} action={action} />
        <Push status={status} action={action} />
      </div>
      <ErrorNote error={action.error} />
    </article>
  )
}

function Relay({ status: { relayUrl, relayFromEnv }, action: { busy, act } }: PartProps) {
  const stored = relayUrl ?? ''
  const [text, setText] = useStoredText(stored)
  const wanted = text.trim()
  const save = () => act(() => velmora.setRelayUrl(wanted || null))
  return (
    <div className="choice" data-anchor="relay">
      <span className="choice-label">Relay</span>
      {relayFromEnv ? (
        <p className="below code">{relayUrl} (set by VELMORA_RELAY_URL for this session)</p>
      ) : (
        <Entry onSubmit={save}>
          <input
            className="text-field code"
            aria-label="Relay"
            placeholder="wss://relay.example.com"
            spellCheck={false}
            maxLength={DEVICE_LIMITS.relayUrl}
            value={text}
            onChange={event => setText(event.target.value)}
          />
          <button type="submit" className="button" disabled={busy || wanted === stored}>
            {wanted ? 'Save' : 'Turn off'}
          </button>
        </Entry>
      )}
      <p className="below hint">
        Use a wss:// address (plain ws:// only for a relay on this computer). Devices paired through a
        different relay need to pair again.
      </p>
    </div>
  )
}

function Pin({ status: { pinSet }, action: { busy, act } }: PartProps) {
  const [pin, setPin] = useState<string | null>(null)
  const save = () =>
    act(async () => {
      await velmora.setRemotePin(pin)
      setPin(null)
    })
  return (
    <div className="choice">
      <span className="choice-label">PIN for approvals from devices</span>
      {pin === null ? (
        <span className="actions">
          {pinSet && (
            <button
              type="button"
              className="button small quiet"
              disabled={busy}
              onClick={() => act(() => velmora.setRemotePin(null))}
            >
              Remove PIN
            </button>
          )}
          <button type="button" className="button small" onClick={() => setPin('')}>
            {pinSet ? 'Change PIN' : 'Set a PIN'}
          </button>
        </span>
      ) : (
        <Entry onSubmit={save}>
          <input
            ref={takeFocus}
            className="text-field code"
            type="password"
            inputMode="numeric"
            autoComplete="new-password"
            aria-label="New PIN"
            placeholder={`${PIN_RANGE.join('–')} digits`}
            maxLength={PIN_RANGE[1]}
            value={pin}
            onChange={event => setPin(event.target.value)}
          />
          <button type="submit" className="button primary" disabled={busy || !pin}>
            Save PIN
          </button>
          <button type="button" className="button quiet" onClick={() => setPin(null)}>
            Cancel
          </button>
        </Entry>
      )}
      <p className="below hint">
        {pinSet ? 'Set. ' : 'Not set. '}A device may approve a consequential action (sending, buying,
        deleting…) only with this PIN, and only if you allow it below.
      </p>
    </div>
  )
}

const PUSH_OPTIONS: readonly { readonly value: PushMode; readonly label: string }[] = [
  { value: 'direct', label: 'This computer sends them' },
  { value: 'relay', label: 'The relay sends them' },
  { value: 'off', label: 'Off' },
]

function Push({ status: { push }, action: { busy, act } }: PartProps) {
  const stored = push.contact?.replace(/^mailto:/, '') ?? ''
  const [contact, setContact] = useStoredText(stored)
  const save = (mode: PushMode) => act(() => velmora.setPushSender(mode, contact.trim() || null))
  return (
    <div className="choice">
      <span className="choice-label">Notifications to devices</span>
      <SegmentedControl
        label="How notifications are sent"
        value={push.mode}
        options={PUSH_OPTIONS}
        disabled={busy || push.modeFromEnv}
        onChange={save}
      />
      <p className="below hint">
        Notifications go through the push service of the device’s browser (Google, Apple, Mozilla or
        Microsoft), encrypted so only that device can read them. They say little unless a device asks for task
        names.
      </p>
      {push.mode === 'direct' && (
        <Entry onSubmit={() => save(push.mode)}>
          <input
            className="text-field"
            aria-label="Contact for push services"
            placeholder="Your email (push services may contact the sender)"
            maxLength={DEVICE_LIMITS.pushContact}
            value={contact}
            onChange={event => setContact(event.target.value)}
          />
          <button type="submit" className="button" disabled={busy || contact.trim() === stored}>
            Save
          </button>
        </Entry>
      )}
      {push.problem && <p className="below attention">{push.problem}</p>}
    </div>
  )
}

/** A field with its buttons; Enter saves. */
function Entry({ onSubmit, children }: { readonly onSubmit: () => void; readonly children: ReactNode }) {
  const submit = (event: FormEvent) => {
    event.preventDefault()
    onSubmit()
  }
  return (
    <form className="below entry" onSubmit={submit}>
      {children}
    </form>
  )
}
