import { useState } from 'react'

const MAX_COMMANDS = 50

export interface CommandHistory {
  /** Puts a command in front; an equal earlier one goes. */
  readonly add: (command: string) => void
  /** One step to older commands or, with -1, to newer ones. Gives the field's new text, if it changes. */
  readonly step: (by: 1 | -1) => string | null
  readonly leave: () => void
}

/** The commands that the user has typed, newest first. */
export function useCommandHistory(): CommandHistory {
  const [commands, setCommands] = useState<readonly string[]>([])
  const [at, setAt] = useState(-1)
  return {
    add: command =>
      setCommands([command, ...commands.filter(each => each !== command)].slice(0, MAX_COMMANDS)),
    step(by) {
      if (by === 1 && commands.length === 0) return null
      const next = Math.max(-1, Math.min(at + by, commands.length - 1))
      setAt(next)
      return commands[next] ?? ''
    },
    leave: () => setAt(-1),
  }
}
