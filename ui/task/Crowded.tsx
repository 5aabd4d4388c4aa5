import type { TaskView } from '../../src/shared/bridge/index.ts'
import { revealAnchor } from '../app/revealAnchor.ts'
import { toolsAnchor } from '../manage/connections/toolsAnchor.ts'
import { appStore } from '../store/useAppStore.ts'

/** Which connection leaves the task little room, and the way to its tools. */
export function Crowded({ by: { id, name } }: { readonly by: NonNullable<TaskView['crowdedBy']> }) {
  const openTools = () => {
    appStore.go({ view: 'connections' })
    revealAnchor(toolsAnchor(id), { click: true, fallback: 'connect-service' })
  }
  return (
    <p className="hint side-note">
      The tools of connected services leave this task less than half of the model’s room. Those of {name} take
      the most.{' '}
      <button type="button" className="link" onClick={openTools}>
        Choose its tools
      </button>
    </p>
  )
}
