import { EventListeners } from '../EventListeners.ts'
import type { Power, PowerEvent } from '../platform.ts'
import type { MessageWindow } from './MessageWindow.ts'

/** Lock, sleep and end of the Windows session. */
export function createPower(messages: MessageWindow): Power {
  const listeners = new EventListeners<Record<PowerEvent, undefined>>()
  let following = false
  return {
    on(event, listener) {
      if (!following) messages.on('power', news => listeners.emit(news.event, undefined))
      following = true
      return listeners.on(event, listener)
    },
  }
}
