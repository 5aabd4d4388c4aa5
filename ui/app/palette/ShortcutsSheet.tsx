import { KeyCombo, ModalDialog } from '../../kit/index.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { stopShortcutText } from '../stopShortcut.ts'
import { SHORTCUTS } from './shortcuts.ts'

export function ShortcutsSheet({ onClose }: { readonly onClose: () => void }) {
  const stop = stopShortcutText(useAppStore().settings)
  return (
    <ModalDialog label="Keyboard shortcuts" className="shortcuts-sheet" onClose={onClose}>
      <header>
        <h2>Keyboard shortcuts</h2>
        {/* biome-ignore lint/a11y/noAutofocus: the one control of the dialog */}
        <button type="button" className="button quiet small" autoFocus onClick={onClose}>
          Close <kbd>Esc</kbd>
        </button>
      </header>
      <dl>
        <Shortcut keys={stop.split('+')} text="Stop all automation — works everywhere on the computer" />
        {SHORTCUTS.map(shortcut => (
          <Shortcut key={shortcut.text} {...shortcut} />
        ))}
      </dl>
    </ModalDialog>
  )
}

function Shortcut({ keys, text }: { readonly keys: readonly string[]; readonly text: string }) {
  return (
    <div>
      <dt>
        <KeyCombo keys={keys} />
      </dt>
      <dd>{text}</dd>
    </div>
  )
}
