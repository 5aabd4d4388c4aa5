import { isRecord } from '@velmora/core/types'
import { useState } from 'react'
import type { ToolCallView } from '../../../src/shared/bridge/index.ts'
import { ModalDialog } from '../../kit/index.ts'

/** What the agent saw, as a small picture that opens to its full size. Nothing for steps that took none. */
export function Screenshot({ call }: { readonly call: ToolCallView }) {
  const [enlarged, setEnlarged] = useState(false)
  const [lost, setLost] = useState(false)
  const name = fileName(call)
  if (!name || lost) return null
  // The application serves them beside the page; one that was deleted since shows nothing.
  const source = `/screenshots/${encodeURIComponent(name)}`
  const close = () => setEnlarged(false)
  return (
    <>
      <button
        type="button"
        className="screenshot"
        aria-label="Enlarge the screenshot"
        onClick={() => setEnlarged(true)}
      >
        <img src={source} alt="" loading="lazy" onError={() => setLost(true)} />
      </button>
      {enlarged && (
        <ModalDialog label="Screenshot" className="enlarged" onClose={close}>
          <button type="button" aria-label="Close the screenshot" onClick={close}>
            <img src={source} alt={call.action?.summary ?? 'What the agent saw'} />
          </button>
        </ModalDialog>
      )}
    </>
  )
}

function fileName({ tool, state, resultData }: ToolCallView): string | undefined {
  if (tool !== 'browser_take_screenshot' || state !== 'succeeded' || !isRecord(resultData)) return undefined
  return typeof resultData.file === 'string' ? resultData.file.split(/[/\\]/).at(-1) : undefined
}
