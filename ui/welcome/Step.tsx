import type { ReactNode } from 'react'
import { ErrorNote, singlePress, takeFocus } from '../kit/index.ts'
import type { SettingsUpdate } from '../store/useSettingsUpdate.ts'
import { WELCOME_STEPS, type WelcomeStep } from './steps.ts'

interface StepProps {
  readonly id: WelcomeStep
  readonly title: string
  readonly lede?: ReactNode
  readonly children: ReactNode
  readonly error: string | null
  /** What leads on. Enter presses the button with `data-step-action`. */
  readonly actions: ReactNode
}

/** One decision of the first run: what it is about, the choice, and the way on. */
export function Step({ id, title, lede, children, error, actions }: StepProps) {
  const number = WELCOME_STEPS.findIndex(step => step.id === id) + 1
  return (
    <section className="welcome-step" data-step={id} {...singlePress}>
      <header className="step-heading">
        <p className="hint">
          Step {number} of {WELCOME_STEPS.length}
        </p>
        <h1 ref={takeFocus} tabIndex={-1}>
          {title}
        </h1>
        {lede && <p className="lede">{lede}</p>}
      </header>
      {children}
      <footer>
        <ErrorNote error={error} />
        <div className="actions">{actions}</div>
      </footer>
    </section>
  )
}

/** What a step takes whose choices are settings. */
export interface SettingStepProps extends Pick<SettingsUpdate, 'error' | 'update'> {
  readonly onNext: () => void
}
