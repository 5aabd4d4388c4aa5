import '../home/composer.css'
import type { FormEvent } from 'react'
import { MAX_QUESTION } from '../../src/shared/bridge/index.ts'
import { Icon, Notice, SegmentedControl, sendOnEnter, takeFocus } from '../kit/index.ts'
import { useDraft } from '../store/drafts.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'
import { tooLongNote } from '../text/index.ts'
import { EarlierCouncils } from './EarlierCouncils.tsx'
import { MemberChoice } from './MemberChoice.tsx'
import { useMembers } from './useMembers.ts'

const LENGTHS = [
  { value: 'quick', label: 'Quick' },
  { value: 'debate', label: 'Debate' },
] as const

interface Begun {
  readonly question: string
  readonly length: 'quick' | 'debate'
}

const NOTHING_ASKED: Begun = { question: '', length: 'debate' }

/** The question, who answers it and how long they debate; below it, the earlier councils. */
export function CouncilStart() {
  const [{ question, length }, write] = useDraft('council', NOTHING_ASKED)
  const { error, attempt } = useAttempt()
  const { busy, act } = useAction(attempt)
  const members = useMembers()
  const asked = question.trim()
  const note = error ?? tooLongNote(question, MAX_QUESTION, { readsFiles: false })

  const start = () => {
    if (asked === '') return
    act(async () => {
      const rounds = length === 'debate' ? 2 : 1
      const { id } = await velmora.startCouncil({ question: asked, members: members.keys, rounds })
      write(NOTHING_ASKED)
      appStore.go({ view: 'council', councilId: id })
    })
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    start()
  }
  return (
    <div className="council-start">
      <header>
        <Icon name="council" size={30} />
        <h1>AI Council</h1>
        <p className="lede">Several models answer on their own, read each other, and agree on a verdict.</p>
      </header>
      <form className="composer" onSubmit={submit}>
        <textarea
          ref={takeFocus}
          data-kept
          className="growing-text"
          aria-label="Question for the council"
          placeholder="Ask the council a hard question"
          rows={2}
          spellCheck
          value={question}
          onChange={event => write({ question: event.target.value, length })}
          onKeyDown={sendOnEnter(start)}
        />
        <div className="composer-bar">
          <SegmentedControl
            label="How long they debate"
            value={length}
            options={LENGTHS}
            onChange={chosen => write({ question, length: chosen })}
          />
          <button
            type="submit"
            className="icon-button send"
            title="Ask the council (Enter)"
            aria-label="Ask the council"
            disabled={asked === '' || busy || members.seated.length === 0}
          >
            {busy ? <span className="spinner" /> : <Icon name="arrow-up" />}
          </button>
        </div>
      </form>
      {note && <Notice tone="danger">{note}</Notice>}
      <MemberChoice members={members} debates={length === 'debate'} />
      <EarlierCouncils />
    </div>
  )
}
