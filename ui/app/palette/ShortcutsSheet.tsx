import '../../styles/palette.css'
import { ModalDialog } from '../../kit/index.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { ShortcutTable } from './ShortcutTable.tsx'

export function ShortcutsSheet({ onClose }: { readonly onClose: () => void }) {
  const settings = useAppValue('settings')
  return (
    <ModalDialog label="Keyboard shortcuts" className="shortcuts-sheet" onClose={onClose}>
      <header className="dialog-head">
        <h2>Keyboard shortcuts</h2>
        {/* biome-ignore lint/a11y/noAutofocus: the one control of the dialog */}
        <button type="button" className="button quiet small" autoFocus onClick={onClose}>
          Close <kbd>Esc</kbd>
        </button>
      </header>
      <div className="dialog-body">
        <ShortcutTable stopShortcut={settings?.stopShortcut} hasTray={settings?.hasTray} />
      </div>
    </ModalDialog>
  )
}
