import type { Council } from '../../src/shared/bridge/index.ts'
import { Icon } from '../kit/index.ts'
import { useSeconds } from '../store/useSeconds.ts'
import { councilSteps, type StepState } from './councilSteps.ts'
import { elapsedText } from './elapsedText.ts'

const SPOKEN: Readonly<Record<StepState, string>> = {
  todo: 'to come',
  active: 'under way',
  done: 'done',
  failed: 'not finished',
}

/** How far the council got. */
export function CouncilProgress({ council }: { readonly council: Council }) {
  const isRunning = council.state === 'running'
  const now = useSeconds(isRunning)
  return (
    <ol className="steps" aria-label="Progress">
      {councilSteps(council).map(({ key, label, state }, index) => (
        <li
          key={key}
          className="step"
          data-state={state}
          aria-current={state === 'active' ? 'step' : undefined}
        >
          <i>{state === 'done' ? <Icon name="check" size={12} /> : index + 1}</i>
          {label}
          <span className="hidden-text"> ({SPOKEN[state]})</span>
        </li>
      ))}
      {isRunning && <li className="code">{elapsedText(now - Date.parse(council.createdAt))}</li>}
    </ol>
  )
}
