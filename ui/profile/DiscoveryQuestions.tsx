import { PROFILE_FACT_LIMIT, type ProfileQuestion, type ProfileTopic } from '@velmora/core/types'
import { useId } from 'react'
import { ErrorNote, singlePress } from '../kit/index.ts'
import { useDraft } from '../store/drafts.ts'
import { useAction } from '../store/useAction.ts'
import { tooLongNote } from '../text/index.ts'
import { OnlySuggests } from './OnlySuggests.tsx'

type Answers = Readonly<Partial<Record<ProfileTopic, string>>>

/** Asks about the user's work; nothing while there is nothing to ask. */
export function DiscoveryQuestions({ questions }: { readonly questions: readonly ProfileQuestion[] }) {
  const [answers, setAnswers] = useDraft<Answers>('discovery', {})
  const { busy, error, act } = useAction()
  if (questions.length === 0) return null
  const given = questions.flatMap(({ topic }) => {
    const text = answers[topic]?.trim()
    return text ? [{ topic, text }] : []
  })
  const save = () =>
    act(async () => {
      for (const { topic, text } of given) await velmora.answerQuestion(topic, text)
      setAnswers({})
    })
  return (
    <section className="card questions" aria-label="Getting to know you" {...singlePress}>
      <h3 className="section-heading">
        {questions.length > 1 ? 'Help Velmora help you' : 'One quick question'}
      </h3>
      {questions.length > 1 && (
        <p className="hint">
          Three short answers are enough to suggest useful automations. They are kept on this computer, and
          you can edit or delete them in your profile.
        </p>
      )}
      {questions.map(question => (
        <Question
          key={question.topic}
          question={question}
          answer={answers[question.topic] ?? ''}
          disabled={busy}
          onChange={answer => setAnswers({ ...answers, [question.topic]: answer })}
        />
      ))}
      <ErrorNote error={error} />
      <button type="button" className="button primary" disabled={busy || given.length === 0} onClick={save}>
        Save
      </button>
    </section>
  )
}

function Question({
  question: { topic, question, hint, examples },
  answer,
  disabled,
  onChange,
}: {
  readonly question: ProfileQuestion
  readonly answer: string
  readonly disabled: boolean
  readonly onChange: (answer: string) => void
}) {
  const id = useId()
  const { act } = useAction()
  return (
    <div className="question">
      <label htmlFor={id}>{question}</label>
      <div>
        <input
          id={id}
          data-kept
          className="text-field"
          placeholder={`e.g. ${examples[0] ?? hint}`}
          aria-describedby={`${id}-hint`}
          value={answer}
          onChange={event => onChange(event.target.value)}
        />
        <button
          type="button"
          className="button quiet"
          title="Don’t ask this again"
          disabled={disabled}
          onClick={() => act(() => velmora.dismissQuestion(topic))}
        >
          Skip
        </button>
      </div>
      <p id={`${id}-hint`} className="hint">
        {hint}
      </p>
      <OnlySuggests topic={topic} />
      <ErrorNote error={tooLongNote(answer, PROFILE_FACT_LIMIT, { readsFiles: false })} />
    </div>
  )
}
