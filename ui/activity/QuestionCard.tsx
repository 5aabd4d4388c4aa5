import { ANSWER_LIMIT, hasCardNumber, NEVER_NEEDED, NO_CARD_NUMBERS } from '@velmora/core/types'
import { type FormEvent, useId, useRef } from 'react'
import type { OpenQuestion } from '../../src/shared/bridge/index.ts'
import { ErrorNote, takeFocus } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { wordsOf } from '../kit/markdown/wordsOf.ts'
import { afterSent } from '../store/afterSent.ts'
import { answerQuestion } from '../store/answerQuestion.ts'
import { useDraft } from '../store/drafts.ts'
import { moveToReply } from '../task/replyDraft.ts'
import { cleanTitle, formatWhen, tooLongNote } from '../text/index.ts'
import { DecisionCard, taskLine } from './DecisionCard.tsx'
import { OpenPage } from './OpenPage.tsx'
import { useDecision } from './useDecision.ts'

interface QuestionCardProps {
  readonly question: OpenQuestion
  /** Nothing else has waited longer, so its main button stands out. */
  readonly first: boolean
  /** Names the task on the card, where several tasks ask. */
  readonly showTask?: boolean
  readonly onOpenTask?: () => void
}

/** In place of "Answer", where a question may ask for a secret. */
export const PASS_ON = "It's something else, pass it on"

/** What an agent wants to know, with the answers it offers and room for another. */
export function QuestionCard({ question, first, showTask, onOpenTask }: QuestionCardProps) {
  const { taskId, taskTitle, taskState, wantsSecret, options, askedAt, page } = question
  const { busy, error, act } = useDecision()
  const [text, setText, latest] = useDraft(`answer/${question.toolCallId}`, '', wantsSecret)

  const passOn = useRef<HTMLButtonElement>(null)
  const neverNeededId = useId()
  const trouble = answerTrouble(text)
  const mustDecide = wantsSecret && text.trim() !== ''

  const answer = (chosen: string, isNoSecret = false) => {
    const trimmed = chosen.trim()
    if (!trimmed) return
    act(async () => {
      await answerQuestion(question, trimmed, isNoSecret)
      // The card goes, but not what was written on it meanwhile.
      moveToReply(taskId, afterSent(latest(), text))
      setText('')
    })
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Enter alone must not pass on what was typed by habit.
    if (mustDecide && document.activeElement !== passOn.current) takeFocus(passOn.current)
    else answer(text, mustDecide)
  }
  return (
    <DecisionCard
      name={`Question: ${wordsOf(question.question)}`}
      heading="The agent asks:"
      time={formatWhen(askedAt)}
      task={taskLine({
        title: showTask ? cleanTitle(taskTitle) : undefined,
        onOpen: onOpenTask,
        paused: taskState === 'paused',
        word: 'answer',
      })}
    >
      <blockquote className="asked">
        <Markdown text={question.question} />
      </blockquote>
      {page && <OpenPage taskId={taskId} address={page} hasChoice={options.length > 0} />}
      {options.length > 0 && (
        <div className="actions answers">
          {options.map((option, index) => (
            <button
              key={index}
              type="button"
              className="button"
              disabled={busy}
              onClick={() => answer(option)}
            >
              {option}
            </button>
          ))}
        </div>
      )}
      {mustDecide && (
        <p id={neverNeededId} className="never-needed">
          {NEVER_NEEDED}
        </p>
      )}
      <form className="answer-row" onSubmit={submit}>
        <input
          data-kept
          className="text-field"
          aria-label="Your answer"
          placeholder={options.length > 0 ? 'Or type your own answer' : 'Type your answer'}
          autoComplete="off"
          value={text}
          onChange={event => setText(event.target.value)}
        />
        <button
          type="submit"
          ref={passOn}
          aria-describedby={mustDecide ? neverNeededId : undefined}
          className={first && !mustDecide ? 'button primary' : 'button'}
          disabled={busy || text.trim() === '' || trouble !== null}
        >
          {mustDecide ? PASS_ON : 'Answer'}
        </button>
      </form>
      <ErrorNote error={trouble ?? error} />
    </DecisionCard>
  )
}

/** Why an answer can't be sent as it is. */
export function answerTrouble(text: string): string | null {
  return hasCardNumber(text) ? NO_CARD_NUMBERS : tooLongNote(text, ANSWER_LIMIT)
}
