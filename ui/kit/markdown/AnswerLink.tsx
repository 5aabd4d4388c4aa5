import { createContext, type ReactNode, use, useState } from 'react'
import { copyText } from '../copyText.ts'
import { PopupMenu } from '../PopupMenu.tsx'

interface Props {
  /** Whatever the text says; only web addresses can be opened. */
  readonly address: string
  readonly children: ReactNode
}

/** A picture's address inside of a link has no press of its own. */
const InsideLink = createContext(false)

/**
 * A link in text that a model wrote, which may have read what it says on any page. A press shows the whole address,
 * and only a second one opens it.
 */
export function AnswerLink({ address, children }: Props) {
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  const [failed, setFailed] = useState(false)
  if (use(InsideLink)) return children
  const target = webAddress(address)
  const label = <InsideLink value>{children}</InsideLink>
  if (!target) {
    return (
      <span className="markdown-link" title={address}>
        {label}
      </span>
    )
  }
  const open = () => {
    setFailed(false)
    velmora.openWebPage(target).catch(() => setFailed(true))
  }
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: of a real link, the browser shows the address in its own way */}
      <span
        className="markdown-link"
        role="link"
        tabIndex={0}
        title={target}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => setAnchor(currentTarget.getBoundingClientRect())}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          // Otherwise the same press would also choose the first action.
          event.preventDefault()
          event.currentTarget.click()
        }}
      >
        {label}
      </span>
      {failed && <span className="error-note"> (Your browser didn’t open. Copy the address instead.)</span>}
      {anchor && (
        <PopupMenu
          label={`Link to ${target}`}
          items={[
            { label: 'Open in your browser', run: open },
            { label: 'Copy the address', run: () => copyText(target) },
          ]}
          anchor={anchor}
          onClose={() => setAnchor(null)}
        >
          <code>{target}</code>
        </PopupMenu>
      )}
    </>
  )
}

function webAddress(address: string): string | null {
  return /^https?:/i.test(address) && URL.canParse(address) ? new URL(address).href : null
}
