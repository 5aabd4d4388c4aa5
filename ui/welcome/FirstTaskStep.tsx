import { REQUEST_LIMIT } from '@velmora/core/types'
import { useRef } from 'react'
import { useExampleTasks } from '../home/exampleTasks.ts'
import { Notice, sendOnEnter } from '../kit/index.ts'
import { ModelOffer } from '../models/ModelOffer.tsx'
import { modelOffer, whyNoModel, willRun } from '../models/modelOffer.ts'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { tooLongNote } from '../text/index.ts'
import { Step } from './Step.tsx'
import type { Finish } from './useFinishWelcome.ts'

interface FirstTaskStepProps {
  readonly text: string
  readonly onText: (text: string) => void
  readonly finish: Finish
  readonly error: string | null
  /** Back to where a key can be entered. */
  readonly onConnect: () => void
}

/** A task to begin with, or none. */
export function FirstTaskStep({ text, onText, finish, error, onConnect }: FirstTaskStepProps) {
  const { apiKey, ai, account, replayingWelcome } = useAppStore()
  const { busy, finishWelcome } = finish
  const examples = useExampleTasks()
  const hasKey = apiKey?.set === true
  // A model on this computer needs no key, and a task waits for one that is on its way.
  const canRun = hasKey || (ai !== null && willRun(ai) && !runsOnOwnKey(account))
  const offer = ai && !hasKey ? modelOffer(ai) : null
  const showModels = () => finishWelcome(false, 'models')
  const tooLong = tooLongNote(text, REQUEST_LIMIT)
  const wayToModel = useRef<HTMLDivElement>(null)
  const ready = canRun && text.trim() !== '' && !tooLong
  const run = () => {
    if (busy) return
    if (ready) void finishWelcome(true)
    // What is missing has to be seen: Enter would seem to do nothing.
    else if (!canRun) wayToModel.current?.querySelector<HTMLElement>('.button:not(.quiet)')?.focus()
  }
  return (
    <Step
      id="first"
      title="Try a first task"
      error={error ?? tooLong}
      actions={
        <>
          <button
            type="button"
            className={canRun ? 'button large primary run-first' : 'button large'}
            data-step-action={canRun || undefined}
            disabled={busy || !ready}
            onClick={run}
          >
            {busy ? 'Starting…' : 'Run'}
          </button>
          <button
            type="button"
            className={canRun ? 'button large quiet' : 'button large primary'}
            data-step-action={!canRun || undefined}
            disabled={busy}
            onClick={() => finishWelcome(false)}
          >
            {replayingWelcome ? 'Done' : canRun ? 'Skip for now' : 'Go to Home'}
          </button>
        </>
      }
    >
      <div ref={wayToModel} className="way-to-model">
        {ai && offer && <ModelOffer ai={ai} offer={offer} onOthers={showModels} />}
        {!offer && !canRun && !(ai && whyNoModel(ai)) && (
          <div className="card choose-model">
            <div>
              <strong>First, choose a model for this computer</strong>
              <p className="hint">
                See what fits this computer and download one. Nothing downloads until you confirm its size and
                license.
              </p>
            </div>
            <button type="button" className="button small" disabled={busy} onClick={showModels}>
              Choose a model for this computer
            </button>
          </div>
        )}
      </div>
      <p className="lede">
        Pick one or write your own. Nothing runs until you press Run, and anything consequential still asks
        you first.
      </p>
      <div className="first-task">
        {examples.map(example => (
          <button
            key={example.text}
            type="button"
            aria-pressed={text === example.text}
            onClick={() => onText(example.text)}
          >
            {example.text}
            <span className="hint">{example.uses}</span>
          </button>
        ))}
        <textarea
          data-kept
          className="growing-text"
          aria-label="Your first task"
          rows={2}
          placeholder="Or describe a task in your own words"
          value={text}
          onChange={event => onText(event.target.value)}
          onKeyDown={sendOnEnter(run)}
        />
      </div>
      {!canRun && (
        <Notice tone="attention">
          {!offer
            ? 'No model key yet, so a task would wait. You can add one any time in Settings → Account and AI, or '
            : offer.variant.installed
              ? 'Until the model above runs, a task would wait. Start it, or '
              : 'Without a model, a task would wait. Download the free one above, or '}
          <button type="button" className="link" onClick={onConnect}>
            {offer ? 'add your own key' : 'go back and connect now'}
          </button>
          .
        </Notice>
      )}
    </Step>
  )
}
