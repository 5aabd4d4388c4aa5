import { type FormEvent, useEffect, useId, useRef, useState } from 'react'
import { MAX_TRY_PROMPT, type TryChatEvent } from '../../src/shared/bridge/index.ts'
import { ErrorNote } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { type FollowedAnswer, followAnswer } from '../store/followAnswer.ts'
import { useAttempt } from '../store/useAttempt.ts'
import { tooLongNote } from '../text/index.ts'
import { followTryAnswer, NEW_ANSWER, type TryAnswer, tryAnswerHint } from './tryAnswer.ts'

/** One short question to the main model, to see how it answers. */
export function TryModel() {
  const field = useId()
  const [question, setQuestion] = useState('')
  const [answer, setAnswer] = useState<TryAnswer | null>(null)
  const { error, attempt } = useAttempt()
  const followed = useRef<FollowedAnswer>(null)
  // Nobody would read the rest.
  useEffect(() => () => followed.current?.cancel(), [])
  const busy = answer !== null && !answer.done

  const ask = async (event: FormEvent) => {
    event.preventDefault()
    const prompt = question.trim()
    if (!prompt || busy) return
    setAnswer(NEW_ANSWER)
    const next = followAnswer<TryChatEvent>({
      request: async () => (await velmora.tryModel(prompt)).chatId,
      read: sent => (sent.type === 'ai.chat' ? [sent.chat.id, sent.chat] : null),
      onPiece: piece => setAnswer(current => followTryAnswer(current ?? NEW_ANSWER, piece)),
      cancel: id => velmora.cancelTry(id),
    })
    followed.current = next
    await attempt(() =>
      next.started.catch(refusal => {
        setAnswer(answer)
        throw refusal
      }),
    )
  }
  return (
    <>
      <form onSubmit={ask}>
        <label htmlFor={field}>Try it</label>
        <input
          id={field}
          className="text-field"
          placeholder="Ask something short, e.g. “What is a GPU?”"
          value={question}
          onChange={event => setQuestion(event.target.value)}
        />
        {/* One button, so that it keeps the focus. */}
        <button
          type={busy ? 'button' : 'submit'}
          className="button"
          disabled={!busy && !question.trim()}
          onClick={event => {
            if (!busy) return
            event.preventDefault()
            followed.current?.cancel()
          }}
        >
          {busy ? 'Stop' : 'Ask'}
        </button>
      </form>
      <div className="answer" aria-live="polite" aria-busy={busy}>
        <ErrorNote error={error ?? tooLongNote(question, MAX_TRY_PROMPT, { readsFiles: false })} />
        {answer && <Answer answer={answer} />}
      </div>
    </>
  )
}

function Answer({ answer }: { readonly answer: TryAnswer }) {
  const { text, reasoning, done, error } = answer
  return (
    <>
      {reasoning && (
        <details className="disclosure">
          <summary>Thinking{done ? '' : '…'}</summary>
          <p className="reasoning">{reasoning}</p>
        </details>
      )}
      {text ? <Markdown text={text} /> : !done && !reasoning && <p>Thinking…</p>}
      {error && <p className="error-note">{error}</p>}
      {done && !error && <p className="hint">{tryAnswerHint(answer)}</p>}
    </>
  )
}
