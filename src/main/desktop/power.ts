import type { TaskEngine } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import type { Off, Power, PowerEvent } from '@velmora/platform'

interface DesktopState {
  readonly locked: boolean
  readonly asleep: boolean
}

const CHANGES: readonly (readonly [PowerEvent, Partial<DesktopState>])[] = [
  ['lock-screen', { locked: true }],
  ['unlock-screen', { locked: false }],
  ['suspend', { asleep: true }],
  ['resume', { asleep: false }],
]

/**
 * Tells the engine when the desktop can't be used because the screen is locked or the computer sleeps. `onWake`
 * runs as soon as either ends, so that what was due in the meantime is looked at.
 */
export function watchPower(
  power: Power,
  engine: Pick<TaskEngine, 'setDesktopAvailability'>,
  log: Logger,
  onWake: () => void = () => undefined,
): Off {
  let state: DesktopState = { locked: false, asleep: false }

  const attempt = (work: () => void, problem: string): void => {
    try {
      work()
    } catch (error) {
      log.error(problem, error)
    }
  }

  const offs = CHANGES.map(([event, change]) =>
    power.on(event, () => {
      state = { ...state, ...change }
      const reason = reasonOf(state)
      log.info(`power: ${event} (desktop ${reason ? 'unavailable' : 'available'})`)
      attempt(
        () => engine.setDesktopAvailability(reason === '', reason),
        'could not update desktop availability',
      )
      if (event === 'unlock-screen' || event === 'resume') attempt(onWake, 'wake handler failed')
    }),
  )
  return () => {
    for (const off of offs) off()
  }
}

/** Why the desktop can't be used; empty when it can. */
function reasonOf({ locked, asleep }: DesktopState): string {
  if (asleep) return 'the computer is going to sleep'
  return locked ? 'the screen is locked' : ''
}
