import { DEFAULT_AGENT_ID, type TaskCause } from '@velmora/core/types'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import type { Route } from '../../src/shared/route.ts'
import { ModelSelect } from '../home/ModelSelect.tsx'
import { OWN_KEY, useModelChoices } from '../home/useModelChoices.ts'
import { useModelSwitch } from '../home/useModelSwitch.ts'
import { ErrorNote } from '../kit/index.ts'
import { Markdown } from '../kit/markdown/Markdown.tsx'
import { settingsRoute } from '../manage/settings/settingsSections.ts'
import { appStore } from '../store/useAppStore.ts'
import { useAttempt } from '../store/useAttempt.ts'

/** The pauses of which another model may be the way out. */
const STUCK: readonly TaskCause['kind'][] = [
  'repeated_failure',
  'repeated_step',
  'no_answer',
  'only_thinks',
  'in_circles',
  'no_room',
]

export function isStuck({ state, cause }: TaskView): boolean {
  return state === 'paused' && cause !== null && cause !== undefined && STUCK.includes(cause.kind)
}

/** What a model said that gets no further with its task, and the choice of another one to go on with. */
export function Stuck({ task: { agentId, cause } }: { readonly task: TaskView }) {
  const { error, attempt } = useAttempt()
  const { switching, choose } = useModelSwitch(attempt)
  const { choices, current } = useModelChoices()
  const said = cause && 'said' in cause ? cause.said : ''
  return (
    <section className="card result" aria-label="Stuck">
      {said && (
        <>
          <p className="hint">What the model said last:</p>
          <Markdown text={said} />
        </>
      )}
      <div className="actions">
        {choices.length > 1 ? (
          <>
            <span className="hint">Go on with</span>
            <ModelSelect disabled={switching} onChoose={choose} />
          </>
        ) : current === OWN_KEY ? (
          <button type="button" className="button small" onClick={() => appStore.go(effortRoute(agentId))}>
            {cause?.kind === 'only_thinks' ? 'Let Claude think less' : 'Let Claude think more'}
          </button>
        ) : (
          <button type="button" className="button small" onClick={() => appStore.go({ view: 'models' })}>
            Get another model
          </button>
        )}
      </div>
      <ErrorNote error={error} />
    </section>
  )
}

/** Where the user sets how much an agent thinks. */
function effortRoute(agentId: string): Route {
  return agentId === DEFAULT_AGENT_ID ? settingsRoute('model') : { view: 'agents' }
}
