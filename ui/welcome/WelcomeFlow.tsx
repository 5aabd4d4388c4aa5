import './welcome.css'
import { useEffect, useState } from 'react'
import { pressedIn, useUnclaimedKeys } from '../app/keys.ts'
import { useDraft } from '../store/drafts.ts'
import { useAppStore } from '../store/useAppStore.ts'
import { useSettingsUpdate } from '../store/useSettingsUpdate.ts'
import { DefaultsStep } from './DefaultsStep.tsx'
import { FirstTaskStep } from './FirstTaskStep.tsx'
import { IntroStep } from './IntroStep.tsx'
import { ModelStep } from './ModelStep.tsx'
import { firstWelcomeStep, WELCOME_STEPS, type WelcomeStep } from './steps.ts'
import { TrayStep } from './TrayStep.tsx'
import { useFinishWelcome } from './useFinishWelcome.ts'
import { useOwnKey } from './useOwnKey.ts'
import { WelcomeBar } from './WelcomeBar.tsx'

/** The first run, and its replay: from what Velmora is to a first task. Every choice on the way is saved at once. */
export function WelcomeFlow() {
  const { settings, replayingWelcome, apiKey, account } = useAppStore()
  const [step, setStep] = useState<WelcomeStep>(() =>
    replayingWelcome ? 'welcome' : firstWelcomeStep(apiKey?.set === true || account?.state === 'signed_in'),
  )
  // Whoever skips the first task finds it at home.
  const [task, setTask] = useDraft('home', '')
  const { error, setError, attempt, update } = useSettingsUpdate()
  const ownKey = useOwnKey()
  const finish = useFinishWelcome(task, () => setTask(''), attempt)

  // Says it explicitly: a key that is added on the way would otherwise count as a finished set-up.
  useEffect(() => {
    if (replayingWelcome || settings?.onboardingCompleted !== false) return
    velmora.updateSettings({ onboardingCompleted: false }).catch(() => {})
  }, [])

  const current = WELCOME_STEPS.findIndex(({ id }) => id === step)
  const show = (to: WelcomeStep | undefined) => {
    if (!to) return
    setError(null)
    setStep(to)
  }
  const goBack = () => show(WELCOME_STEPS[current - 1]?.id)
  const goOn = () => show(WELCOME_STEPS[current + 1]?.id)

  useUnclaimedKeys(event => {
    if (event.key === 'Escape' && !finish.busy) goBack()
    if (event.key === 'Enter' && !takesEnter(pressedIn(event))) stepAction()?.click()
  })
  return (
    <main className="welcome">
      <WelcomeBar
        current={current}
        busy={finish.busy}
        onBack={goBack}
        onStopAll={() => attempt(() => velmora.stopAll())}
      />
      {step === 'welcome' && <IntroStep error={error} onNext={goOn} />}
      {step === 'model' && <ModelStep ownKey={ownKey} error={error} onNext={goOn} />}
      {step === 'defaults' && <DefaultsStep error={error} update={update} onNext={goOn} />}
      {step === 'tray' && <TrayStep error={error} update={update} onNext={goOn} />}
      {step === 'first' && (
        <FirstTaskStep
          text={task}
          onText={setTask}
          finish={finish}
          error={error}
          onConnect={() => show('model')}
        />
      )}
    </main>
  )
}

function takesEnter(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('button, summary, input, textarea') !== null
}

/** The first button that leads on, leaving out what is folded away. */
function stepAction(): HTMLButtonElement | undefined {
  const buttons = document.querySelectorAll<HTMLButtonElement>('[data-step-action]:enabled')
  return [...buttons].find(button => button.checkVisibility())
}
