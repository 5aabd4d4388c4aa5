import { Icon } from '../kit/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { canPauseTask } from '../text/index.ts'
import { WELCOME_STEPS } from './steps.ts'

interface WelcomeBarProps {
  /** The index of the step that shows. */
  readonly current: number
  readonly busy: boolean
  readonly onBack: () => void
  readonly onStopAll: () => void
}

/** The way back, how far the user has come, and the way out of a replay. */
export function WelcomeBar({ current, busy, onBack, onStopAll }: WelcomeBarProps) {
  const { tasks, replayingWelcome } = useAppStore()
  const working = tasks.some(({ state }) => canPauseTask(state))
  return (
    <div className="welcome-bar">
      <div>
        {current > 0 && (
          <button
            type="button"
            className="button small quiet"
            title="Back (Esc)"
            disabled={busy}
            onClick={onBack}
          >
            <Icon name="arrow-left" size={15} />
            Back
          </button>
        )}
      </div>
      <ol aria-label="Setup">
        {WELCOME_STEPS.map(({ id, name }, index) => (
          <li
            key={id}
            className={index < current ? 'done' : undefined}
            aria-current={index === current ? 'step' : undefined}
          >
            <span className="hidden-text">
              Step {index + 1} of {WELCOME_STEPS.length}: {name}
              {index < current && ' (done)'}
            </span>
          </li>
        ))}
      </ol>
      <div className="actions">
        {working && (
          <button type="button" className="button small danger" onClick={onStopAll}>
            Stop all
          </button>
        )}
        {replayingWelcome && (
          <button type="button" className="button small quiet" onClick={() => appStore.replayWelcome(false)}>
            Close
          </button>
        )}
      </div>
    </div>
  )
}
