import { appStore, useAppStore } from '../store/useAppStore.ts'
import { startOfWeek } from './startOfWeek.ts'

/** What Velmora has done, and what it runs on. */
export function ProfileFigures() {
  const { tasks, ai } = useAppStore()
  const done = tasks.filter(({ state, parentId }) => state === 'completed' && parentId === null)
  const monday = startOfWeek(Date.now())
  const thisWeek = done.filter(({ updatedAt }) => Date.parse(updatedAt) >= monday)
  const installed = ai?.installed.length ?? 0
  const { state, modelId } = ai?.server ?? {}
  const running =
    state === 'ready' && modelId ? (ai?.models.find(({ id }) => id === modelId)?.name ?? modelId) : 'None'
  return (
    <section className="profile-figures" aria-label="Your Velmora">
      <p>
        <strong>{done.length}</strong> tasks done
      </p>
      <p>
        <strong>{thisWeek.length}</strong> this week
      </p>
      <p>
        <strong>{installed}</strong> {installed === 1 ? 'model' : 'models'} on this computer
      </p>
      <button type="button" onClick={() => appStore.go({ view: 'models' })}>
        <strong>{running}</strong> running now
      </button>
    </section>
  )
}
