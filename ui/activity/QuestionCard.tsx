import { ANSWER_LIMIT } from '@velmora/core/types'
import type { FormEvent } from 'react'
import type { OpenQuestion } from '../../src/shared/bridge/index.ts'
import { ErrorNote } from '../kit/index.ts'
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

/** Said where a question asks for a secret. */
export const NOT_HERE = "Don't type it here: it isn't passed on"

/** What an agent wants to know, with the answers it offers and room for another. */
export function QuestionCard({ question, first, showTask, onOpenTask }: QuestionCardProps) {
  const { taskId, taskTitle, taskState, wantsSecret, options, askedAt, page } = question
  const { busy, error, act } = useDecision()
  const [text, setText, latest] = useDraft(`answer/${question.toolCallId}`, '', wantsSecret)

  const tooLong = tooLongNote(text, ANSWER_LIMIT)

  const answer = (chosen: string) => {
    const trimmed = chosen.trim()
    if (!trimmed) return
    act(async () => {
      await answerQuestion(question, trimmed)
      // The card goes, but not what was written on it meanwhile.
      moveToReply(taskId, afterSent(latest(), text))
      setText('')
    })
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    answer(text)
  }
  return (
    <DecisionCard
      name={`Question: ${question.question}`}
      heading="The agent asks:"
      time={formatWhen(askedAt)}
      task={taskLine({
        title: showTask ? cleanTitle(taskTitle) : undefined,
        onOpen: onOpenTask,
        paused: taskState === 'paused',
        word: 'answer',
      })}
    >
      <blockquote className="asked">“{question.question}”</blockquote>
      {wantsSecret && <p className="not-here">{NOT_HERE}.</p>}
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
      <form className="answer-row" onSubmit={submit}>
        <input
          data-kept
          className="text-field"
          aria-label="Your answer"
          placeholder={
            wantsSecret
              ? 'Type another answer'
              : options.length > 0
                ? 'Or type your own answer'
                : 'Type your answer'
          }
          autoComplete="off"
          value={text}
          onChange={event => setText(event.target.value)}
        />
        <button
          type="submit"
          className={first ? 'button primary' : 'button'}
          disabled={busy || text.trim() === '' || tooLong !== null}
        >
          Answer
        </button>
      </form>
      <ErrorNote error={tooLong ?? error} />
    </DecisionCard>
  )
}
