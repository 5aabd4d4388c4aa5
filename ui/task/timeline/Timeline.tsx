import './timeline.css'
import { memo, useEffect, useState } from 'react'
import { StatusDot } from '../../kit/index.ts'
import { Markdown } from '../../kit/markdown/Markdown.tsx'
import { WithSettingsLinks } from '../../manage/settings/SettingsLink.tsx'
import { taskStateLabel } from '../../text/index.ts'
import { UserTurn } from '../Request.tsx'
import { condenseTimeline, type TimelineItem } from './buildTimeline.ts'
import { Disclosure } from './Disclosure.tsx'
import { TimelineEntry } from './TimelineEntry.tsx'
import { TimelineStep } from './TimelineStep.tsx'

/**
 * What the agent did, entry by entry; nothing while there is only routine. A long task has thousands of entries:
 * the latest are drawn at once, the others soon after, and an event touches only the section that it falls into.
 */
export const Timeline = memo(function Timeline({ items }: { readonly items: readonly TimelineItem[] }) {
  const sections = sectionsOf(condenseTimeline(items))
  const first = useFirstDrawn(sections)
  return sections.length > 0 ? (
    <ol className="timeline" aria-label="Timeline">
      {sections.slice(first).map(section => (
        <Section key={section.number} items={section.items} />
      ))}
    </ol>
  ) : null
})

const EVENTS_A_SECTION = 100
/** More than the tallest window shows. */
const ENTRIES_AT_ONCE = 60

interface TimelineSection {
  readonly number: number
  readonly items: readonly TimelineItem[]
}

/** Cut by the events' own numbers, so that an entry never moves to another section and keeps what is open in it. */
function sectionsOf(items: readonly TimelineItem[]): readonly TimelineSection[] {
  const sections: { number: number; items: TimelineItem[] }[] = []
  for (const item of items) {
    const number = Math.floor(item.seq / EVENTS_A_SECTION)
    const last = sections.at(-1)
    if (last?.number === number) last.items.push(item)
    else sections.push({ number, items: [item] })
  }
  return sections
}

/** The index of the first section to draw: near the end at first, then back to the start whenever there is time. */
function useFirstDrawn(sections: readonly TimelineSection[]): number {
  const [first, setFirst] = useState(() => startOfEnd(sections))
  useEffect(() => {
    if (first === 0) return
    const idle = requestIdleCallback(() => setFirst(first - 1), { timeout: 500 })
    return () => cancelIdleCallback(idle)
  }, [first])
  return first
}

/** The index from which on the sections hold enough entries to fill the window. */
function startOfEnd(sections: readonly TimelineSection[]): number {
  let start = sections.length
  let entries = 0
  while (start > 0 && entries < ENTRIES_AT_ONCE) {
    start -= 1
    entries += sections[start]?.items.length ?? 0
  }
  return start
}

const Section = memo(
  function Section({ items }: { readonly items: readonly TimelineItem[] }) {
    return items.map(item => <Item key={item.key} item={item} />)
  },
  (before, after) =>
    before.items.length === after.items.length &&
    before.items.every((item, index) => isSame(item, after.items[index])),
)

const Item = memo(
  function Item({ item }: { readonly item: TimelineItem }) {
    const { at } = item
    switch (item.kind) {
      case 'action':
        return <TimelineStep item={item} />
      case 'message':
        return item.note ? (
          <TimelineEntry kind="note" at={at}>
            <Disclosure className="disclosure" summary="Thinking">
              {() => <Markdown text={item.text} />}
            </Disclosure>
          </TimelineEntry>
        ) : (
          <TimelineEntry kind="msg" at={at}>
            <Markdown text={item.text} />
          </TimelineEntry>
        )
      case 'question': {
        const tone = item.open ? 'attention' : 'ok'
        return (
          <TimelineEntry kind="question" at={at} tone={tone}>
            <StatusDot tone={tone} lit={item.open} />
            <p className="entry-line">The agent asked:</p>
            <Markdown text={item.question} />
            <p className="entry-line">{answerLine(item)}</p>
          </TimelineEntry>
        )
      }
      case 'state': {
        const status = taskStateLabel(item.to)
        return (
          <TimelineEntry kind="state" at={at} tone={status.tone}>
            <StatusDot {...status} pulse={false} />
            <p>
              <WithSettingsLinks text={item.text} />
            </p>
          </TimelineEntry>
        )
      }
      case 'user':
        return (
          <TimelineEntry kind="user" at={at}>
            <UserTurn label="Your message">{item.text}</UserTurn>
          </TimelineEntry>
        )
      case 'error':
        return (
          <TimelineEntry kind="error" at={at} tone="danger">
            <StatusDot tone="danger" />
            <p>
              <WithSettingsLinks text={item.text} />
            </p>
          </TimelineEntry>
        )
      case 'progress':
      case 'quiet':
        return (
          <TimelineEntry kind="quiet" at={at}>
            <p className="as-typed">{item.text}</p>
          </TimelineEntry>
        )
    }
  },
  (before, after) => isSame(before.item, after.item),
)

function answerLine({ answer, heldBack, open }: Extract<TimelineItem, { kind: 'question' }>): string {
  if (answer !== null) return `You answered: ${answer}`
  if (heldBack) return 'You answered. It wasn’t passed on.'
  return open ? 'Waiting for your answer (below).' : 'Not answered.'
}

/** Items are made anew with every event. An event itself never changes; what is read from its call does. */
function isSame(a: TimelineItem, b: TimelineItem | undefined): boolean {
  if (a.kind === 'action' && b?.kind === 'action') {
    return (
      a.call === b.call &&
      a.notes.length === b.notes.length &&
      a.approvals.length === b.approvals.length &&
      a.approvals.every((approval, index) => approval === b.approvals[index])
    )
  }
  if (a.key !== b?.key) return false
  return a.kind !== 'question' || b.kind !== 'question' || (a.answer === b.answer && a.open === b.open)
}
