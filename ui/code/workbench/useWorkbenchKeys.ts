import { shortcutKey, useUnclaimedKeys } from '../../app/keys.ts'

export interface WorkbenchCommands {
  readonly goToFile: () => void
  readonly goToTerminal: () => void
  readonly goToAi: () => void
  readonly toggleSide: () => void
  readonly closeFile: () => void
  readonly save: () => void
  readonly search: () => void
  readonly goToLine: () => void
  readonly nextTab: () => void
  readonly previousTab: () => void
  readonly recentFile: () => void
  readonly earlierFile: () => void
}

/** The keys of the workbench, wherever the focus is. What the editor takes itself never comes here. */
export function useWorkbenchKeys(visible: boolean, commands: WorkbenchCommands): void {
  useUnclaimedKeys(event => {
    const command = visible && !document.querySelector('[aria-modal="true"]') && commandOf(event)
    if (!command) return
    event.preventDefault()
    commands[command]()
  })
}

const PLAIN: Readonly<Record<string, keyof WorkbenchCommands>> = {
  p: 'goToFile',
  w: 'closeFile',
  s: 'save',
  g: 'goToLine',
}

function commandOf(event: KeyboardEvent): keyof WorkbenchCommands | null {
  const { code, shiftKey, altKey } = event
  if (!event.ctrlKey && !event.metaKey) return null
  if (event.key === 'Tab') return shiftKey ? 'earlierFile' : 'recentFile'
  if (event.key === 'PageDown') return 'nextTab'
  if (event.key === 'PageUp') return 'previousTab'
  const key = shortcutKey(event)
  if (altKey) return code === 'KeyB' ? 'toggleSide' : null
  if (key === '`' || code === 'Backquote') return 'goToTerminal'
  if (key === 'i' && shiftKey) return 'goToAi'
  if (key === 'f' && shiftKey) return 'search'
  return shiftKey ? null : (PLAIN[key] ?? null)
}
