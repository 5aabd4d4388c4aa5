import './composer.css'
import './home.css'
import { REQUEST_LIMIT } from '@velmora/core/types'
import { useEffect, useEffectEvent, useRef } from 'react'
import { wishedMembers } from '../council/memberWishes.ts'
import { Mark, Notice } from '../kit/index.ts'
import { WithSettingsLinks } from '../manage/settings/SettingsLink.tsx'
import { ModelOffer } from '../models/ModelOffer.tsx'
import { modelOffer, whyNoModel } from '../models/modelOffer.ts'
import { afterSent } from '../store/afterSent.ts'
import { useDraft } from '../store/drafts.ts'
import { runsOnOwnKey } from '../store/ownKey.ts'
import { useAction } from '../store/useAction.ts'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'
import { useIsHere } from '../store/useIsHere.ts'
import { openStarted } from '../task/startAfter.ts'
import { greeting } from '../text/index.ts'
import { Composer } from './Composer.tsx'
import { useExampleTasks } from './exampleTasks.ts'
import { ModelChip } from './ModelChip.tsx'
import { useTaskOptions } from './useTaskOptions.ts'
import { useTaskPreview } from './useTaskPreview.ts'

/** Where work starts: a request in plain words, run as a task or put to the council. */
export function HomeScreen() {
  const [text, setText, latest] = useDraft('home', '')
  const { error, attempt } = useAttempt()
  const { busy: submitting, act } = useAction(attempt)
  const options = useTaskOptions()
  const examples = useExampleTasks()
  const preview = useTaskPreview(options.request)
  const ai = useAppValue('ai')
  const onOwnKey = runsOnOwnKey(useAppValue('account'))
  const offer = ai && !onOwnKey && ai.installed.length === 0 ? modelOffer(ai) : null
  const field = useRef<HTMLTextAreaElement>(null)

  const startAfresh = useEffectEvent(() => {
    if (text === '') options.reset()
  })
  // What was chosen for a request waits with it, and for no other.
  useEffect(() => startAfresh(), [])

  const request = text.trim()
  const isHere = useIsHere()
  const submit = (send: () => Promise<() => void>) => {
    if (!request || request.length > REQUEST_LIMIT) return
    act(async () => {
      const open = await send()
      const next = afterSent(latest(), text)
      setText(next)
      options.reset()
      // Whoever writes the next request already, or has gone elsewhere, isn't taken away from there.
      if (isHere() && next.trim() === '') open()
    })
  }
  const run = () =>
    submit(async () => {
      const task = await velmora.createTask({ intent: request, successCriteria: [], ...options.request })
      // Its page can show it before the first event.
      appStore.upsertTask(task)
      return () => openStarted(task.id)
    })
  const askCouncil = () =>
    submit(async () => {
      const members = wishedMembers(await velmora.councilOptions())
      const { id } = await velmora.startCouncil({ question: request, members })
      return () => appStore.go({ view: 'council', councilId: id })
    })
  const showModels = () => appStore.go({ view: 'models' })
  const fillIn = (example: string) => {
    setText(example)
    field.current?.focus()
  }
  return (
    <div className="home">
      <ModelChip />
      <Mark state="idle" size={40} />
      <h1>{greeting(new Date())} What should Velmora do?</h1>
      <Composer
        field={field}
        text={text}
        onText={setText}
        submitting={submitting}
        onRun={run}
        onCouncil={askCouncil}
        options={options}
        attempt={attempt}
      />
      {error && <Notice tone="danger">{error}</Notice>}
      {preview?.model.ok === false &&
        (ai && offer ? (
          <ModelOffer ai={ai} offer={offer} onOthers={showModels} />
        ) : (
          <Notice tone="attention">
            <WithSettingsLinks text={preview.model.reason} />{' '}
            {!onOwnKey && !(ai && whyNoModel(ai)) && (
              <>
                <button type="button" className="link" onClick={showModels}>
                  Open Models
                </button>
                .
              </>
            )}
          </Notice>
        ))}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
      <div className="examples" role="group" aria-label="Suggestions">
        {request === '' &&
          examples.map(example => (
            <button
              key={example.label}
              type="button"
              className="chip"
              title={example.text}
              onClick={() => fillIn(example.text)}
            >
              {example.label}
            </button>
          ))}
      </div>
    </div>
  )
}
