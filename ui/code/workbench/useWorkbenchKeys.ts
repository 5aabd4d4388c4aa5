import { shortcutKey, useUnclaimedKeys } from '../../app/keys.ts'

export interface WorkbenchCommands {
  readonly goToFile: () => void
  readonly goToTerminal: () => void
  readonly goToAi: () => void
  readonly toggleSide: () => void
  readonly closeFile: () => void
  readonly save: () => void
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

function commandOf(event: KeyboardEvent): keyof WorkbenchCommands | null {
  const { code, shiftKey, altKey } = event
  if (!event.ctrlKey && !event.metaKey) return null
  const key = shortcutKey(event)
  if (altKey) return code === 'KeyB' ? 'toggleSide' : null
  if (key === 'p' && !shiftKey) return 'goToFile'
  if (key === '`' || code === 'Backquote') return 'goToTerminal'
  if (key === 'i' && shiftKey) return 'goToAi'
  if (shiftKey) return null
  return key === 'w' ? 'closeFile' : key === 's' ? 'save' : null
}
