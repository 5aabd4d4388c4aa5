import { type ReactNode, useCallback, useState } from 'react'
import { ModalDialog } from '../kit/index.ts'

export type Ask = (question: string, action: string) => Promise<boolean>

interface Question {
  readonly text: string
  /** What the button reads that agrees. */
  readonly action: string
  readonly answer: (agreed: boolean) => void
}

/** Questions before something is lost. Gives the way to ask them, and the dialog while one is open. */
export function useQuestion(): readonly [ask: Ask, dialog: ReactNode] {
  const [questions, setQuestions] = useState<readonly Question[]>([])
  const ask = useCallback<Ask>(
    (text, action) => new Promise(answer => setQuestions(waiting => [...waiting, { text, action, answer }])),
    [],
  )
  const [question] = questions
  const decide = (agreed: boolean) => {
    question?.answer(agreed)
    setQuestions(waiting => waiting.slice(1))
  }
  return [ask, question && <QuestionDialog question={question} onDecide={decide} />]
}

interface DialogProps {
  readonly question: Question
  readonly onDecide: (agreed: boolean) => void
}

function QuestionDialog({ question: { text, action }, onDecide }: DialogProps) {
  return (
    <ModalDialog label={text} className="code-question" onClose={() => onDecide(false)}>
      <p>{text}</p>
      <div className="actions">
        <button type="button" className="button danger end" onClick={() => onDecide(true)}>
          {action}
        </button>
        {/* biome-ignore lint/a11y/noAutofocus: the answer that loses nothing is at hand */}
        <button type="button" className="button" autoFocus onClick={() => onDecide(false)}>
          Cancel
        </button>
      </div>
    </ModalDialog>
  )
}
