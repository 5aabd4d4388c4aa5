import type { Notices } from '../platform.ts'
import type { MessageWindow } from './MessageWindow.ts'

/** Notifications of Windows. It tells of a click, but not on which, so a click opens what was told last. */
export function createNotices(messages: MessageWindow): Notices {
  let clicked: (() => void) | undefined
  return {
    supported: async () => true,
    async show({ title, body, icon }, on) {
      if (!clicked) messages.on('notice-click', () => clicked?.())
      clicked = on.click
      if (!(await messages.order({ do: 'notify', title, body, icon })))
        on.fail('Windows did not take the notification')
    },
  }
}
