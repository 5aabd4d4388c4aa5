/** The first button quits. */
interface Prompt {
  readonly message: string
  readonly detail: string
  readonly buttons: readonly string[]
}

/** Asked when quitting would pause tasks; `working` is at least 1. */
export function quitPrompt(working: number): Prompt {
  const one = working === 1
  const it = one ? 'it' : 'them'
  return {
    message: one ? 'A task is still running.' : `${working} tasks are still running.`,
    detail: `Quitting pauses ${it} now, and you can resume ${it} the next time you open Velmora.`,
    buttons: ['Quit and pause', 'Keep running'],
  }
}

/** Asked when quitting would lose what the user has typed, which is kept otherwise. */
export const UNSAVED_PROMPT: Prompt = {
  message: 'What you have typed could not be kept.',
  detail: 'Quitting now loses it. Check that the disk has room, or save it first.',
  buttons: ['Quit anyway', 'Go back'],
}

/** Asked when closing the window would quit. */
export function closePrompt(working: number): Prompt {
  const { message, detail } = quitPrompt(working)
  const they = working === 1 ? 'it' : 'they'
  return {
    message,
    detail: `${detail} Or keep Velmora running in the tray so ${they} can finish.`,
    buttons: ['Quit and pause', 'Keep running in the tray', 'Cancel'],
  }
}

/** Asked instead on a desktop without a tray, which has no menu to quit with: also while nothing runs. */
export function trayMissingPrompt(working: number): Prompt {
  const stays = 'This desktop shows no tray icon, so Velmora stays in the taskbar if it keeps running.'
  if (working === 0)
    return { message: 'Quit Velmora?', detail: stays, buttons: ['Quit', 'Keep running', 'Cancel'] }
  const { message, detail } = quitPrompt(working)
  return { message, detail: `${detail} ${stays}`, buttons: ['Quit and pause', 'Keep running', 'Cancel'] }
}
