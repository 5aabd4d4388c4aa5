import type { UpdateState } from '../types.ts'
import type { UpdaterState } from './Updater.ts'

/** The updater's state as the page reads it. */
export function updateStateView(state: UpdaterState): UpdateState {
  switch (state.phase) {
    case 'up_to_date':
      return { ...state, checkedAt: isoTime(state.checkedAt) }
    case 'available': {
      const { phase, build, artifact, reinstall, checkedAt } = state
      const { version, notes, publishedAt } = build
      const { size } = artifact
      return { phase, version, notes, publishedAt, size, reinstall, checkedAt: isoTime(checkedAt) }
    }
    case 'downloading': {
      const { phase, build, received, total } = state
      return { phase, version: build.version, received, total }
    }
    case 'ready':
      return { phase: state.phase, version: state.build.version, notes: state.build.notes }
    case 'installing':
      return { phase: state.phase, version: state.build.version }
    default:
      return state
  }
}

export function isoTime(time: number): string {
  return new Date(time).toISOString()
}
