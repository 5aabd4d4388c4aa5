import { useState } from 'react'
import { ModalDialog } from './ModalDialog.tsx'

interface PictureProps {
  readonly source: string
  /** What it shows, as in "Enlarge the screenshot". */
  readonly what: string
  /** Read out in place of the large picture. */
  readonly description: string
}

/** A small picture that opens to its full size. One that can't be loaded shows nothing. */
export function Picture({ source, what, description }: PictureProps) {
  const [enlarged, setEnlarged] = useState(false)
  const [lost, setLost] = useState(false)
  if (lost) return null
  const close = () => setEnlarged(false)
  return (
    <>
      <button
        type="button"
        className="picture"
        aria-label={`Enlarge the ${what}`}
        onClick={() => setEnlarged(true)}
      >
        <img src={source} alt="" loading="lazy" onError={() => setLost(true)} />
      </button>
      {enlarged && (
        <ModalDialog label={`The ${what}`} className="enlarged" onClose={close}>
          <button type="button" aria-label={`Close the ${what}`} onClick={close}>
            <img src={source} alt={description} />
          </button>
        </ModalDialog>
      )}
    </>
  )
}
