import { useState } from 'react'
import type { PairingStart } from '../../../src/shared/bridge/index.ts'
import { copyText } from '../../kit/index.ts'
import { useSeconds } from '../../store/useSeconds.ts'
import { formatUntil } from '../../text/index.ts'

/** The one-time code that the user carries to the new device. */
export function PairingCode({
  code: { code, expiresAt, copied: onClipboard },
  onDone,
}: {
  readonly code: PairingStart
  readonly onDone: () => void
}) {
  const [copied, setCopied] = useState(false)
  const now = useSeconds(true)
  const expired = now >= Date.parse(expiresAt)
  return (
    <div className="pairing">
      <p>
        On your phone or other computer, open the Velmora app, choose <b>Pair a computer</b> and paste this
        one-time code. You will then confirm a short code here — approve only if it matches the one on the
        device.
      </p>
      <textarea
        className="well code"
        aria-label="Pairing code"
        readOnly
        rows={3}
        value={code}
        onFocus={event => event.target.select()}
      />
      <div className="actions">
        <button type="button" className="button small" onClick={() => setCopied(copyText(code))}>
          {copied ? 'Copied' : 'Copy'}
        </button>
        <button type="button" className="button small quiet" onClick={onDone}>
          {expired ? 'Close' : 'Cancel'}
        </button>
        <span className="hint">
          {expired
            ? 'This code has expired.'
            : `Valid ${formatUntil(expiresAt)}${onClipboard ? ' · already copied to your clipboard' : ''}`}
        </span>
      </div>
    </div>
  )
}
