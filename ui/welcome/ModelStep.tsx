import { useLayoutEffect, useRef } from 'react'
import { AccountCard } from '../account/AccountCard.tsx'
import { accountSite } from '../account/accountSite.ts'
import { Notice, takeFocus } from '../kit/index.ts'
import { ModelOffer } from '../models/ModelOffer.tsx'
import { modelOffer, willRun } from '../models/modelOffer.ts'
import { storageName } from '../store/storageName.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { OwnKeySection } from './OwnKeySection.tsx'
import { Step } from './Step.tsx'
import type { OwnKey } from './useOwnKey.ts'

interface ModelStepProps {
  readonly ownKey: OwnKey
  readonly error: string | null
  readonly onNext: () => void
}

/** Which AI does the work: a model on this computer, or the user's own key. It can wait, and so can the account. */
export function ModelStep({ ownKey, error, onNext }: ModelStepProps) {
  const snapshot = useAppStore()
  const { account, ai } = snapshot
  const connected = ownKey.isSet || account?.state === 'signed_in' || (ai !== null && willRun(ai))
  const offer = ai && modelOffer(ai)
  const storage = storageName(snapshot, 'Windows’ protected storage')
  const next = useRef<HTMLButtonElement>(null)
  // The key's form goes once it has done its work, and the keyboard moves on with the user.
  useLayoutEffect(() => {
    if (connected && document.activeElement === document.body) takeFocus(next.current)
  }, [connected, ownKey.connected])

  return (
    <Step
      id="model"
      title="Choose your AI"
      lede={
        ownKey.isOnlyWay
          ? 'It reads what you ask and works out every step. Here, it runs on your own Anthropic key.'
          : 'It reads what you ask and works out every step. A free model runs on this computer; you can add others, or a key, at any time.'
      }
      error={error}
      actions={
        <>
          <button
            ref={next}
            type="button"
            className={connected ? 'button large primary' : 'button large'}
            data-step-action
            disabled={!connected}
            onClick={onNext}
          >
            Continue
          </button>
          {!connected && (
            <button type="button" className="button large quiet" onClick={onNext}>
              Set up later
            </button>
          )}
        </>
      }
    >
      {offer && <ModelOffer ai={ai} offer={offer} primary />}
      {ai?.recommendation && !offer && ai.installed.length === 0 && (
        <Notice tone="attention">{ai.recommendation.summary}</Notice>
      )}
      <OwnKeySection ownKey={ownKey} />
      <AccountCard />
      <ul className="fine-print">
        <li>
          To do a task, Velmora gives the model the request and what it reads along the way. A model on this
          computer keeps it here; your own key sends it to Anthropic.
        </li>
        <li>
          {accountSite(account)
            ? `Your sign-in is kept in ${storage}; a key you add is encrypted the same way`
            : `A key you add is kept in ${storage}`}{' '}
          and sent only to Anthropic.
        </li>
      </ul>
    </Step>
  )
}
