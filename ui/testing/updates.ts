import type { BuildView, UpdateStatus } from '../../src/shared/bridge/index.ts'

const MIB = 2 ** 20

export const OFFERED: BuildView = {
  version: '0.2.0',
  publishedAt: '2026-12-28T09:30:00Z',
  notes: [
    'Schedules can run on the last working day of a month.',
    'Answers from long documents name the page they come from.',
  ],
  size: 96 * MIB,
}

export const BEFORE: BuildView = {
  version: '0.0.9',
  publishedAt: '2026-11-20T15:00:00Z',
  notes: ['Faster search in long task lists.'],
  size: 94 * MIB,
}

/** An installed build that has just looked for updates. */
export function sampleUpdates(changes: Partial<UpdateStatus> = {}): UpdateStatus {
  const checkedAt = new Date().toISOString()
  return {
    version: '0.1.0',
    isHosted: true,
    channel: 'stable',
    packaged: true,
    automatic: true,
    canInstall: true,
    state: { phase: 'up_to_date', checkedAt, message: 'Velmora 0.1.0 is up to date.' },
    rollback: null,
    notice: null,
    lastCheckedAt: checkedAt,
    ...changes,
  }
}
