import { createDefaultOperatorAgent, SqliteStore } from '@velmora/core'
import { newId } from '@velmora/ground'
import type { Question } from '@velmora/platform'
import { beforeEach, expect, test, vi } from 'vitest'
import { FakeWindow } from '../testing/FakeWindow.ts'
import { idleEngine } from '../testing/idleEngine.ts'
import { Leaving } from './Leaving.ts'

const log = { info: () => {}, warn: () => {}, error: () => {} }
const quit = vi.fn()
let window: FakeWindow
let questions: { readonly question: Question; readonly press: (button: number) => void }[]

beforeEach(() => {
  quit.mockClear()
  window = new FakeWindow()
  window.show()
  questions = []
})

async function leaving({ keepRunning = true, tray = true, working = 0, canAsk = true }) {
  const store = await SqliteStore.open(':memory:')
  store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
  const engine = idleEngine(store)
  for (let task = 0; task < working; task++)
    store.updateTask(engine.createTask({ intent: newId('tsk') }).id, { state: 'running' })

  let hint = true
  const made = new Leaving({
    store,
    dialogs: {
      ask: async question => {
        if (!canAsk) throw new Error('The browser ends as soon as it starts.')
        return new Promise(press => questions.push({ question, press }))
      },
    },
    tray: { supported: () => tray },
    settings: {
      keepRunning: () => keepRunning,
      takeBackgroundHint: () => {
        const first = hint
        hint = false
        return first
      },
      noteBackgroundNoticeMissed: () => {},
    },
    notifier: { confirm: (_title, _body, onMissed) => onMissed?.() },
    log,
    window: {
      get: () => window,
      send: event => window.page.push('event', event),
      show: () => window.show(),
      mayUnload: () => window.page.mayUnload(),
    },
    isQuitting: () => false,
    quit,
  })
  window.on('close', request => made.onWindowClose(request, window))
  return made
}

test('closing puts the window away and explains that once', async () => {
  await leaving({ working: 1 })
  expect(window.pressClose()).toBe(true)
  expect(window.state).toBe('hidden')
  window.show()
  window.pressClose()
  expect(window.pushed).toEqual([{ channel: 'event', value: { type: 'settings.changed' } }])
  expect(quit).not.toHaveBeenCalled()
})

test('without a tray, closing offers to quit, and the taskbar keeps the way back', async () => {
  await leaving({ tray: false })
  window.pressClose()
  expect(questions[0]?.question).toMatchObject({ buttons: ['Quit', 'Keep running', 'Cancel'] })
  questions[0]?.press(1)
  await vi.waitFor(() => expect(window.state).toBe('minimised'), 10_000)
  expect(window.pushed).toEqual([])
  window.pressClose()
  questions[1]?.press(0)
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce(), 10_000)
})

test('without a tray, nobody is offered to keep tasks running there', async () => {
  await leaving({ keepRunning: false, tray: false, working: 1 })
  window.pressClose()
  expect(questions[0]?.question.buttons).toEqual(['Quit and pause', 'Keep running', 'Cancel'])
})

test('a question that can’t be asked keeps nobody from quitting', async () => {
  const made = await leaving({ working: 1, canAsk: false })
  await made.requestQuit()
  expect(quit).toHaveBeenCalledOnce()
})

test('work under way is asked about, with one question at a time', async () => {
  const made = await leaving({ keepRunning: false, working: 2 })
  expect(window.pressClose()).toBe(true)
  window.pressClose()
  void made.requestQuit()
  expect(questions).toHaveLength(1)
  expect(questions[0]?.question).toMatchObject({
    message: '2 tasks are still running.',
    default: 1,
    cancel: 2,
  })
  questions[0]?.press(1)
  await vi.waitFor(() => expect(window.state).toBe('hidden'), 10_000)

  void made.requestQuit()
  expect(questions[1]?.question).toMatchObject({ default: 1, cancel: 1 })
  questions[1]?.press(0)
  await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce(), 10_000)
})

test('with nothing under way, closing or quitting ends at once', async () => {
  const made = await leaving({ keepRunning: false })
  window.pressClose()
  await made.requestQuit()
  expect(quit).toHaveBeenCalledTimes(2)
  expect(questions).toEqual([])
})

test('unsaved changes are asked about, also from the tray', async () => {
  const made = await leaving({})
  window.hasUnsaved = true
  window.hide()
  const first = made.requestQuit()
  await vi.waitFor(
    () => expect(questions[0]?.question.message).toBe('What you have typed could not be kept.'),
    10_000,
  )
  questions[0]?.press(1)
  await first
  expect(window.state).toBe('shown')
  expect(quit).not.toHaveBeenCalled()

  const second = made.requestQuit()
  await vi.waitFor(() => expect(questions).toHaveLength(2), 10_000)
  questions[1]?.press(0)
  await second
  expect(quit).toHaveBeenCalledOnce()
})
