import '../../styles/palette.css'
import { KeyCombo } from '../../kit/index.ts'
import { SHORTCUTS } from './shortcuts.ts'

/** The keys that work inside Velmora; the ones that stop everything, which work everywhere, first when given. */
export function ShortcutTable({ stop }: { readonly stop?: readonly string[] }) {
  const stopping = stop && { keys: stop, text: 'Stop all automation — works everywhere on the computer' }
  return (
    <dl className="shortcut-table">
      {[...(stopping ? [stopping] : []), ...SHORTCUTS].map(({ keys, text }) => (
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
