import type { Said } from '@velmora/core/types'
import { memo, useState } from 'react'
import type { EarlierPart } from '../../src/shared/bridge/index.ts'
import { Mark } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { appStore } from '../store/useAppStore.ts'
import { useHour } from '../store/useHour.ts'
import { cleanTitle, formatWhen, plural } from '../text/index.ts'
import { UserTurn } from './Request.tsx'
import { Disclosure } from './timeline/Disclosure.tsx'

/** Those before them are there at a press. */
const SHOWN_AT_FIRST = 20

/** The conversation that the task goes on with. */
export const EarlierMessages = memo(function EarlierMessages({
  parts,
}: {
  readonly parts: readonly EarlierPart[]
}) {
  const [showsAll, setShowsAll] = useState(false)
  const hidden = showsAll ? 0 : Math.max(0, parts.length - SHOWN_AT_FIRST)
  return (
    <>
      {hidden > 0 && (
        <button type="button" className="link earlier-more" onClick={() => setShowsAll(true)}>
          Show {plural(hidden, 'earlier message')}
        </button>
      )}
      {parts.slice(hidden).map((part, index) => (
        <Part key={hidden + index} part={part} />
      ))}
    </>
  )
})

/** One request with all that was said about it. */
function Part({ part }: { readonly part: EarlierPart }) {
  const { said, ending } = part
  return (
    <>
      {said.map((each, index) =>
        each.who === 'user' ? (
          <UserTurn
            key={index}
            label={index === 0 ? 'Earlier request' : 'Earlier message'}
            below={index === 0 ? <When part={part} /> : remarkOn(each)}
          >
            {cleanTitle(each.text)}
          </UserTurn>
        ) : (
          <article key={index} className="earlier-answer" aria-label="Earlier answer">
            <Mark state="idle" size={18} />
            {each.note ? (
              <Disclosure className="disclosure" summary="Thinking">
                {() => <Markdown text={each.text} />}
              </Disclosure>
            ) : (
              <Markdown text={each.text} />
            )}
          </article>
        ),
      )}
      {ending !== null && <p className="hint earlier-ending">{ending}</p>}
    </>
  )
}

/** Leads to what was done. */
function When({ part: { taskId, at, steps } }: { readonly part: EarlierPart }) {
  useHour()
  return (
    <>
      {at && formatWhen(at)}
      {taskId !== null && steps > 0 && (
        <>
          {' · '}
          <button type="button" className="link" onClick={() => appStore.go({ view: 'task', taskId })}>
            {plural(steps, 'step')}
          </button>
        </>
      )}
    </>
  )
}

function remarkOn({ refused, unread }: Said): string | null {
  if (refused) return `You turned this down: ${refused}`
  return unread ? 'The task ended before Velmora read this.' : null
}
