import { useEffect, useRef, useState } from 'react'
import { fencedCode } from '../../../src/shared/bridge/index.ts'
import type { FollowedAnswer } from '../../store/followAnswer.ts'
import { thrownMessage } from '../../text/index.ts'
import { followAssistant } from './followAssistant.ts'

export interface CommitWriter {
  write(modelKey: string | undefined): void
  /** Only while it writes. */
  readonly stop: (() => void) | null
}

/** Has the model write the commit message, behind what the user has written already. */
export function useCommitWriter(
  message: string,
  setMessage: (message: string) => void,
  setError: (error: string | null) => void,
): CommitWriter {
  const [writing, setWriting] = useState(false)
  const answer = useRef<FollowedAnswer>(null)
  useEffect(() => () => answer.current?.cancel(), [])
  const finish = (error: string | null) => {
    setWriting(false)
    setError(error)
  }
  const write = (model: string | undefined) => {
    if (!model) return setError('Choose a model in the AI panel first.')
    const before = message.trim() === '' ? '' : `${message.trim()}\n\n`
    let text = ''
    setError(null)
    setWriting(true)
    answer.current = followAssistant(
      () => velmora.code('commitMessage', { model }),
      event => {
        if (event.t === 'waiting') {
          text = ''
          setError(`${event.reason} Trying again by itself…`)
        } else if (event.t === 'delta') {
          if (text === '') setError(null)
          text += event.content
          setMessage(before + text)
        } else if (event.t === 'error') finish(event.message)
        else if (event.t === 'done') {
          if (text.trim()) setMessage(before + fencedCode(text).trim())
          finish(null)
        }
      },
    )
    answer.current.started.catch(refusal => finish(thrownMessage(refusal)))
  }
  return { write, stop: writing ? () => answer.current?.cancel() : null }
}
