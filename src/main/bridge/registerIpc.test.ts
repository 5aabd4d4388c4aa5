import { defaultRedactor } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { Channels, Sender } from '@velmora/platform'
import { beforeEach, expect, test, vi } from 'vitest'
import { type BridgeFamily, registerIpc } from './registerIpc.ts'

const PAGE: Sender = { page: 'main', frame: { address: 'app://velmora/index.html', top: true } }
const REFUSED = 'This request did not come from the Velmora window, so it was refused.'

let handlers: Map<string, Parameters<Channels['answer']>[1]>
let mainPage: string | undefined
let warnings: string[]

beforeEach(() => {
  handlers = new Map()
  warnings = []
  mainPage = 'main'
})

function register(...families: BridgeFamily[]) {
  return registerIpc(
    {
      channels: {
        answer(name, handler) {
          handlers.set(name, handler)
          return () => handlers.delete(name)
        },
      },
      mainPage: () => mainPage,
      isUiUrl: address => address.startsWith('app://velmora/'),
      log: { warn: text => warnings.push(text) },
    },
    families,
  )
}
const ask = (method: string, from = PAGE, ...args: unknown[]) =>
  handlers.get(`velmora:${method}`)?.(from, ...args)

test('a request is answered in an envelope, whatever its handler does', async () => {
  defaultRedactor.register('swordfish-42')
  register(
    { createTask: input => ({ got: input }), stopAll: () => undefined },
    {
      listTasks: () => Promise.reject(new Error(`swordfish-42 ${'x'.repeat(700)}`)),
      pauseTask: () => {
        throw new InvalidInput('Task id is not a valid id.')
      },
      startTask: () => {
        throw new Error('')
      },
      stopModel: () => {
        throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
      },
    },
  )
  expect(await ask('createTask', PAGE, 1, 2, 3, 4)).toEqual({ ok: true, value: { got: 1 } })
  expect(await ask('stopAll')).toEqual({ ok: true })
  const cut = `[REDACTED] ${'x'.repeat(589)}`
  expect(await ask('listTasks')).toEqual({ ok: false, error: cut })
  expect(await ask('pauseTask')).toEqual({ ok: false, error: 'Task id is not a valid id.' })
  expect(await ask('startTask')).toEqual({ ok: false, error: 'Something went wrong.' })
  expect(await ask('stopModel')).toMatchObject({ error: expect.stringContaining('the disk has room') })
  expect(await ask('startCouncil')).toEqual({
    ok: false,
    error: 'This part of Velmora is not running. Restart Velmora to try again.',
  })
  expect(warnings).toEqual([
    `ipc listTasks failed: ${cut}`,
    'ipc startTask failed: Something went wrong.',
    'ipc stopModel failed: database or disk is full',
  ])
  defaultRedactor.unregister('swordfish-42')
})

test('only the main window’s own page is answered, and its arguments are counted', async () => {
  const stopAll = vi.fn()
  const off = register({ stopAll })
  const frame = { address: 'app://velmora/index.html', top: true }
  const strangers: Sender[] = [
    { page: 'indicator', frame },
    { page: 'main', frame: null },
    { page: 'main', frame: { ...frame, top: false } },
    { page: 'main', frame: { ...frame, address: 'https://velmora.example/index.html' } },
  ]
  for (const stranger of strangers)
    expect(await ask('stopAll', stranger, 1, 2, 3, 4, 5)).toEqual({ ok: false, error: REFUSED })
  expect(await ask('stopAll', PAGE, ...Array(5))).toEqual({ ok: false, error: 'Too many arguments.' })
  expect(await ask('stopAll', PAGE, null)).toMatchObject({ error: 'This request takes no arguments.' })
  mainPage = undefined
  expect(await ask('stopAll')).toEqual({ ok: false, error: REFUSED })
  expect(stopAll).not.toHaveBeenCalled()
  expect(warnings).toEqual([])
  off()
  expect(handlers.size).toBe(0)
})
