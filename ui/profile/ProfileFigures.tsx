import type { CompletedCount } from '@velmora/core/types'
import { useEffect, useState } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { appStore, useAppStore } from '../store/useAppStore.ts'
import { startOfWeek } from './startOfWeek.ts'

/** What Velmora has done, and what it runs on. */
export function ProfileFigures() {
  const { tasks, ai } = useAppStore()
  const [done, setDone] = useState<CompletedCount | null>(null)
  const latest = tasks.filter(({ state }) => state === 'completed').reduce(latestEnd, '')
  useEffect(() => {
    const monday = new Date(startOfWeek(Date.now())).toISOString()
    // Asked anew whenever one more is completed.
    velmora.countDoneTasks(monday).then(setDone, () => {})
  }, [latest])
  const installed = ai?.installed.length ?? 0
  const { state, modelId } = ai?.server ?? {}
  const running =
    state === 'ready' && modelId ? (ai?.models.find(({ id }) => id === modelId)?.name ?? modelId) : 'None'
  return (
    <section className="profile-figures" aria-label="Your Velmora">
      <p>
        <strong>{done?.ever ?? 0}</strong> tasks done
      </p>
      <p>
        <strong>{done?.recently ?? 0}</strong> this week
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

function latestEnd(latest: string, { updatedAt }: TaskView): string {
  return updatedAt > latest ? updatedAt : latest
}
