import { type ReactNode, useCallback, useState } from 'react'
import { ModalDialog } from '../kit/index.ts'

export type Ask = (question: string, action: string) => Promise<boolean>
/** Gives the chosen way; none when the user declines. The last way is the one that loses something. */
export type Choose = (question: string, ways: readonly string[]) => Promise<string | undefined>

interface Question {
  readonly text: string
  /** What the buttons read that agree. */
  readonly ways: readonly string[]
  readonly answer: (way: number | undefined) => void
}

/** Questions before something is lost. Gives the ways to ask them, and the dialog while one is open. */
export function useQuestion(): readonly [ask: Ask, choose: Choose, dialog: ReactNode] {
  const [questions, setQuestions] = useState<readonly Question[]>([])
  const choose = useCallback<Choose>(
    (text, ways) =>
      new Promise(resolve => {
        const answer = (way: number | undefined) => resolve(way === undefined ? way : ways[way])
        setQuestions(waiting => [...waiting, { text, ways, answer }])
      }),
    [],
  )
  const ask = useCallback<Ask>(async (text, action) => (await choose(text, [action])) !== undefined, [choose])
  const [question] = questions
  const decide = (way?: number) => {
    question?.answer(way)
    setQuestions(waiting => waiting.slice(1))
  }
  return [ask, choose, question && <QuestionDialog question={question} onDecide={decide} />]
}

interface DialogProps {
  readonly question: Question
  readonly onDecide: (way?: number) => void
}

function QuestionDialog({ question: { text, ways }, onDecide }: DialogProps) {
  return (
    <ModalDialog label={text} className="code-question" onClose={() => onDecide()}>
      <p>{text}</p>
      <div className="actions">
        {ways.map((way, index) => (
          <button
            key={way}
            type="button"
            className={`button ${index === ways.length - 1 ? 'danger' : ''} ${index === 0 ? 'end' : ''}`}
            onClick={() => onDecide(index)}
          >
            {way}
          </button>
        ))}
        {/* biome-ignore lint/a11y/noAutofocus: the answer that loses nothing is at hand */}
        <button type="button" className="button" autoFocus onClick={() => onDecide()}>
          Cancel
        </button>
      </div>
    </ModalDialog>
  )
}
