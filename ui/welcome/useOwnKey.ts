import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { KeyCheckFailure } from '../../src/shared/bridge/index.ts'
import { whyNoModel } from '../models/modelOffer.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { thrownMessage } from '../text/index.ts'

export type KeyPhase =
  | { readonly state: 'idle' | 'checking' | 'stored' }
  | { readonly state: 'failed'; readonly reason: KeyCheckFailure | 'storage'; readonly message: string }

export interface OwnKey {
  readonly isSet: boolean
  /** It is set, and the user isn't entering another one. */
  readonly connected: boolean
  /** No model can run on this computer. */
  readonly isOnlyWay: boolean
  readonly open: boolean
  readonly text: string
  readonly phase: KeyPhase
  readonly field: RefObject<HTMLInputElement | null>
  setOpen(open: boolean): void
  type(text: string): void
  enterAnother(): void
  connectOwnKey(): Promise<void>
}

/** The user's own Anthropic key, checked before it is stored. It outlives the step that shows it. */
export function useOwnKey(): OwnKey {
  const { apiKey, ai } = useAppStore()
  const keySet = apiKey?.set === true
  const isOnlyWay = ai !== null && whyNoModel(ai) !== null
  const [open, setOpen] = useState(keySet)
  const [text, setText] = useState('')
  const [phase, setPhase] = useState<KeyPhase>({ state: 'idle' })
  const [replacing, setReplacing] = useState(false)
  const field = useRef<HTMLInputElement>(null)

  const underWay = phase.state !== 'idle'
  useEffect(() => {
    if (keySet || underWay || isOnlyWay) setOpen(true)
  }, [keySet, underWay, isOnlyWay])
  useLayoutEffect(() => {
    if (replacing) field.current?.focus()
  }, [replacing])

  const connectOwnKey = async () => {
    const key = text.trim()
    if (!key || phase.state === 'checking') return
    setPhase({ state: 'checking' })
    // What is to blame if the next request fails.
    let reason: 'network' | 'storage' = 'network'
    try {
      const result = await velmora.checkApiKey(key)
      if (!result.ok) {
        setPhase({ ...result, state: 'failed' })
        field.current?.focus()
        return
      }
      reason = 'storage'
      appStore.setApiKey(await velmora.setApiKey(key))
      reason = 'network'
      setText('')
      setReplacing(false)
      setPhase({ state: 'stored' })
      appStore.setAccount(await velmora.setAiSource('byok'))
    } catch (thrown) {
      setPhase({ state: 'failed', reason, message: thrownMessage(thrown) })
      field.current?.focus()
    }
  }
  return {
    isSet: keySet,
    connected: keySet && !replacing,
    isOnlyWay,
    open,
    text,
    phase,
    field,
    setOpen,
    type: next => {
      setText(next)
      if (phase.state === 'failed') setPhase({ state: 'idle' })
    },
    enterAnother: () => {
      setReplacing(true)
      setPhase({ state: 'idle' })
    },
    connectOwnKey,
  }
}
