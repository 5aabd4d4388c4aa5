import { parentPort, receiveMessageOnPort, workerData } from 'node:worker_threads'
import type { PowerEvent } from '../platform.ts'
import { type News, type Order, THREAD, THREAD_ENDED, type ThreadData, WAKE, WORK_ENDED } from './messages.ts'
import { NotifyIcon } from './NotifyIcon.ts'
import { koffi, lazy } from './native.ts'
import { seeRealPixels } from './pixels.ts'
import { shareForeground } from './user32.ts'

const QUERY_END_SESSION = 0x0011
const END_SESSION = 0x0016
const POWER = 0x0218
const SESSION_CHANGE = 0x02b1
const HOTKEY = 0x0312

const POWER_EVENTS: Readonly<Record<number, PowerEvent>> = { 4: 'suspend', 18: 'resume' }
const SESSION_EVENTS: Readonly<Record<number, PowerEvent>> = { 7: 'lock-screen', 8: 'unlock-screen' }

const WITHOUT_REPEATS = 0x4000
/** Windows ends a program that takes longer than five seconds. */
const MAX_SESSION_END_MS = 4500
const MAX_TRIES = 20
const TRY_AGAIN_MS = 500

/**
 * The thread that owns Velmora's hidden message window. It waits for messages of Windows and for nothing else, so
 * that a key, the tray and the end of the session are heard while the application is busy.
 */
function run(): void {
  const port = parentPort
  if (!port) throw new Error('The message window needs a thread of its own.')
  const { ends }: ThreadData = workerData
  const tell = (news: News): void => port.postMessage(news)
  const windows = functions()
  seeRealPixels()
  const icon = new NotifyIcon(() => window, tell)

  const obey = (order: Order): boolean => {
    switch (order.do) {
      case 'take-keys':
        return windows.registerHotKey(window, order.id, order.modifiers | WITHOUT_REPEATS, order.key)
      case 'give-keys-back':
        return windows.unregisterHotKey(window, order.id)
      case 'show-icon':
        return icon.show(order)
      case 'remove-icon':
        return icon.remove()
      case 'notify':
        return icon.notify(order)
    }
  }
  const obeyAll = (): void => {
    for (let next = receiveMessageOnPort(port); next; next = receiveMessageOnPort(port)) {
      const { id, order }: { id: number; order: Order } = next.message
      tell({ tell: 'answer', order: id, done: obey(order) })
    }
  }
  const endSession = (): void => {
    tell({ tell: 'power', event: 'session-end' })
    // Windows ends the process once this returns.
    Atomics.wait(ends, WORK_ENDED, 0, MAX_SESSION_END_MS)
  }

  const hear = (from: number, message: number, w: number, l: number): number => {
    const event = message === POWER ? POWER_EVENTS[w] : SESSION_EVENTS[w]
    if (message === WAKE) obeyAll()
    else if (message === HOTKEY) {
      shareForeground()
      tell({ tell: 'keys', id: w })
    } else if (message === POWER || message === SESSION_CHANGE) {
      if (event) tell({ tell: 'power', event })
      return 1
    } else if (message === QUERY_END_SESSION) return 1
    else if (message === END_SESSION) {
      if (w !== 0) endSession()
    } else if (!icon.hear(message, l)) return windows.defaultAnswer(from, message, w, l)
    return 0
  }

  const answer = koffi().register(hear, 'WindowProcedure *')
  windows.registerClass({
    size: koffi().sizeof('WNDCLASSEXW'),
    answer,
    name: CLASS_NAME,
  })
  // A window that only takes messages wouldn't hear of power and of the session's end.
  const open = () => windows.createWindow(0, CLASS_NAME, 'Velmora', 0, 0, 0, 0, 0, 0, 0, 0, null)
  let window = open()
  // A desktop that has just started may not be ready for windows.
  for (let tries = 1; !window && tries < MAX_TRIES; tries++) {
    Atomics.wait(ends, WORK_ENDED, 0, TRY_AGAIN_MS)
    window = open()
  }
  if (!window) throw new Error('Windows made no message window.')
  windows.followSession(window, 0)
  tell({ tell: 'ready', window })

  const message = Buffer.alloc(48)
  Atomics.store(ends, THREAD, windows.thisThread())
  // Velmora may have ended before it knew of this thread.
  if (Atomics.load(ends, WORK_ENDED) === 0)
    while (windows.getMessage(message, 0, 0, 0) > 0) windows.dispatchMessage(message)
  icon.remove()
  windows.destroyWindow(window)
  Atomics.store(ends, THREAD_ENDED, 1)
  Atomics.notify(ends, THREAD_ENDED)
}

const CLASS_NAME = 'VelmoraMessages'

interface WindowClass {
  readonly size: number
  readonly answer: bigint
  readonly name: string
}

const functions = lazy(koffi => {
  koffi.proto('intptr __stdcall WindowProcedure(intptr window, uint32 message, intptr w, intptr l)')
  koffi.struct('WNDCLASSEXW', {
    size: 'uint32',
    style: 'uint32',
    answer: 'WindowProcedure *',
    classExtra: 'int',
    windowExtra: 'int',
    instance: 'intptr',
    icon: 'intptr',
    cursor: 'intptr',
    background: 'intptr',
    menu: 'str16',
    name: 'str16',
    smallIcon: 'intptr',
  })
  const user32 = koffi.load('user32.dll')
  const registerClass: (definition: WindowClass) => number = user32.func(
    'uint16 __stdcall RegisterClassExW(WNDCLASSEXW *definition)',
  )
  const createWindow: (
    extendedStyle: number,
    className: string,
    title: string,
    style: number,
    x: number,
    y: number,
    width: number,
    height: number,
    parent: number,
    menu: number,
    instance: number,
    data: null,
  ) => number = user32.func(
    'intptr __stdcall CreateWindowExW(uint32 extendedStyle, str16 className, str16 title, uint32 style, int x, int y, int width, int height, intptr parent, intptr menu, intptr instance, void *data)',
  )
  const destroyWindow: (window: number) => boolean = user32.func(
    'bool __stdcall DestroyWindow(intptr window)',
  )
  const getMessage: (message: Buffer, window: number, from: number, to: number) => number = user32.func(
    'int __stdcall GetMessageW(void *message, intptr window, uint32 from, uint32 to)',
  )
  const dispatchMessage: (message: Buffer) => number = user32.func(
    'intptr __stdcall DispatchMessageW(void *message)',
  )
  const thisThread: () => number = koffi.load('kernel32.dll').func('uint32 __stdcall GetCurrentThreadId()')
  const defaultAnswer: (window: number, message: number, w: number, l: number) => number = user32.func(
    'intptr __stdcall DefWindowProcW(intptr window, uint32 message, intptr w, intptr l)',
  )
  const registerHotKey: (window: number, id: number, modifiers: number, key: number) => boolean = user32.func(
    'bool __stdcall RegisterHotKey(intptr window, int id, uint32 modifiers, uint32 key)',
  )
  const unregisterHotKey: (window: number, id: number) => boolean = user32.func(
    'bool __stdcall UnregisterHotKey(intptr window, int id)',
  )
  const followSession: (window: number, sessions: number) => boolean = koffi
    .load('wtsapi32.dll')
    .func('bool __stdcall WTSRegisterSessionNotification(intptr window, uint32 sessions)')
  return {
    registerClass,
    createWindow,
    destroyWindow,
    getMessage,
    dispatchMessage,
    thisThread,
    defaultAnswer,
    registerHotKey,
    unregisterHotKey,
    followSession,
  }
})

run()
