import { type ReactNode, useState } from 'react'
import { ModalDialog, takeFocus } from '../kit/index.ts'
import { hasUnsaved } from '../store/unsaved.ts'

/** Loads the newer interface; it asks first when something would be lost. */
export function ReloadButton({
  className,
  title,
  children,
}: {
  readonly className: string
  readonly title?: string
  readonly children: ReactNode
}) {
  const [asking, setAsking] = useState(false)
  const close = () => setAsking(false)
  const reload = () => {
    close()
    velmora.reloadUi().catch(() => {})
  }
  return (
    <>
      <button
        type="button"
        className={className}
        title={title}
        onClick={() => (hasUnsaved() ? setAsking(true) : reload())}
      >
        {children}
      </button>
      {asking && (
        <ModalDialog label="Reload now?" onClose={close}>
          <h2 className="dialog-head">Reload now?</h2>
          <div className="dialog-body">
            <p>
              Something on these pages isn’t saved, such as what you have typed or a conversation about code.
              Reloading clears it; the newer interface can wait.
            </p>
            <div className="actions">
              <button ref={takeFocus} type="button" className="button primary" onClick={close}>
                Not now
              </button>
              <button type="button" className="button danger" onClick={reload}>
                Reload anyway
              </button>
            </div>
          </div>
        </ModalDialog>
      )}
    </>
  )
}
