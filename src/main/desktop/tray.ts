import type { Tray, TrayFacility, TrayItem } from '@velmora/platform'
import type { TrayState } from './iconArt.ts'
import { trayIcon } from './icons.ts'

/** What tray and taskbar show of the application's work. */
export interface HostStatus {
  readonly automationEnabled: boolean
  readonly running: number
  /** Approvals, questions and tasks that can't go on without the user. */
  readonly needsYou: number
}

interface TrayActions {
  open(): void
  stopAll(): void
  resume(): void
  quit(): void
  /** The stop shortcut's accelerator, or null while it is not registered. */
  shortcut(): string | null
  /** What the services add. */
  entries(): readonly TrayItem[]
}

/** Keeps the tray icon, its tip and its menu in step with the application. */
export class TrayController {
  readonly #facility: TrayFacility
  readonly #actions: TrayActions
  #tray: Tray | null = null
  #shown = ''

  constructor(facility: TrayFacility, actions: TrayActions) {
    this.#facility = facility
    this.#actions = actions
  }

  create(status: HostStatus): void {
    this.#tray ??= this.#facility.create()
    this.#tray.onClick(this.#actions.open)
    this.update(status)
  }

  update(status: HostStatus): void {
    const tray = this.#tray
    const now = JSON.stringify([status, this.#actions.shortcut(), this.#actions.entries()])
    if (!tray || now === this.#shown) return
    this.#shown = now
    tray.setIcon(trayIcon(trayState(status)))
    tray.setTip(`Velmora — ${statusLine(status)}`)
    tray.setMenu(this.#menu(status))
  }

  destroy(): void {
    this.#tray?.destroy()
    this.#tray = null
  }

  #menu(status: HostStatus): readonly TrayItem[] {
    const { open, stopAll, resume, quit, shortcut, entries } = this.#actions
    const keys = shortcut()
    const added = entries()
    return [
      { label: statusLine(status), enabled: false },
      'line',
      { label: 'Open Velmora', run: open },
      status.automationEnabled
        ? { label: 'Stop all automation', run: stopAll, ...(keys && { keys }) }
        : { label: 'Turn automation back on', run: resume },
      ...(added.length > 0 ? ['line' as const, ...added] : []),
      'line',
      { label: 'Quit Velmora', run: quit },
    ]
  }
}

export function statusLine({ automationEnabled, running, needsYou }: HostStatus): string {
  if (!automationEnabled) return 'Automation off'
  const parts = [running > 0 && `Running ${running}`, needsYou > 0 && `Needs you ${needsYou}`]
  return parts.filter(Boolean).join(' · ') || 'Nothing running'
}

export function trayState({ automationEnabled, running, needsYou }: HostStatus): TrayState {
  if (!automationEnabled) return 'off'
  if (needsYou > 0) return 'attention'
  return running > 0 ? 'running' : 'idle'
}
