import '../../styles/palette.css'
import type { ShortcutStatus } from '../../../src/shared/bridge/index.ts'
import { KeyCombo } from '../../kit/index.ts'
import { shortcutLabel } from '../../text/index.ts'
import { CODE_SHORTCUTS, SHORTCUTS, type Shortcut } from './shortcuts.ts'

interface ShortcutTableProps {
  /** The keys that stop everything; they come first. */
  readonly stopShortcut?: ShortcutStatus | undefined
  readonly hasTray?: boolean | undefined
}

/** The keys that work inside Velmora. */
export function ShortcutTable({ stopShortcut, hasTray }: ShortcutTableProps) {
  const stopping = stopShortcut && {
    keys: shortcutLabel(stopShortcut.accelerator).split('+'),
    text: `Stop all automation — ${
      stopShortcut.registered
        ? 'works everywhere on the computer'
        : `only in this window${hasTray ? '; elsewhere, use the tray icon’s menu' : ''}`
    }`,
  }
  return (
    <>
      <Rows shortcuts={stopping ? [stopping, ...SHORTCUTS] : SHORTCUTS} />
      <h3 className="section-heading">In Code</h3>
      <Rows shortcuts={CODE_SHORTCUTS} />
    </>
  )
}

function Rows({ shortcuts }: { readonly shortcuts: readonly Shortcut[] }) {
  return (
    <dl className="shortcut-table">
      {shortcuts.map(({ keys, text }) => (
        <div key={text}>
          <dt>
            <KeyCombo keys={keys} />
          </dt>
          <dd>{text}</dd>
        </div>
      ))}
    </dl>
  )
}
