import { join } from 'node:path'
import type { JsonRecord } from '@velmora/ground/json'
import { type ServedScript, startAnthropicServer } from '@velmora/inference/testing'
import { test as base } from 'vitest'
import { buildApp } from '../support/buildApp.ts'
import { type Desktop, startDesktop } from '../support/desktop.ts'
import { PersonAtApp } from '../support/PersonAtApp.ts'
import { startShell } from '../support/shell.ts'

interface Start {
  /** What the model answers, turn by turn. */
  readonly model: ServedScript
  /** Who sits down at the application. */
  readonly user: 'new' | 'without a model' | 'with a key'
  /** Where further services are played. */
  readonly env?: NodeJS.ProcessEnv
}

/** Journeys through the real application, each on a desktop of its own. Only the service of the models is played. */
export const test = base
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the needed fixtures from the pattern.
  .extend('program', { scope: 'file' }, async ({}, { onCleanup }) => {
    const { program, remove } = await buildApp('src/main/testing/drivenStart.ts')
    onCleanup(remove)
    return program
  })
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  .extend('desktop', async ({}, { onCleanup }) => {
    const desktop = await startDesktop({ screen: '1240x860x24' })
    onCleanup(() => desktop.stop())
    return desktop
  })
  .extend('shell', async ({ desktop }, { onCleanup }) => {
    const shell = await startShell(desktop)
    onCleanup(() => shell.stop())
    return shell
  })
  .extend('start', ({ program, desktop }, { onCleanup }) => {
    const ends: (() => Promise<void>)[] = []
    onCleanup(async () => {
      for (const end of ends.reverse()) await end()
    })
    /** Called again after `quits`, it starts the application on the data that the first one left. */
    return async ({ model, user, env }: Start) => {
      const service = await startAnthropicServer(model)
      ends.push(() => service.close())
      const person = new PersonAtApp(program, desktop, {
        VELMORA_USER_DATA: join(desktop.home, 'data'),
        VELMORA_TEST_ANTHROPIC: service.origin,
        VELMORA_TEST_KEYCHECK: 'ok',
        VELMORA_AI_DIR: aiFolder(desktop),
        // A model with more threads than free processors waits for itself.
        LLAMA_ARG_THREADS: '1',
        ...env,
        ...(user !== 'new' && { VELMORA_ONBOARDING: 'done' }),
        ...(user === 'with a key' && { ANTHROPIC_API_KEY: service.key }),
      })
      ends.push(() => person.quits())
      await person.goesToWindow()
      return { person, service }
    }
  })

/** Where the application keeps the models of that computer; empty unless the test puts some there. */
export function aiFolder({ home }: Desktop): string {
  return join(home, 'ai')
}

/** A turn in which the model calls a tool. */
export function call(name: string, input: JsonRecord) {
  return { toolCalls: [{ name, input }] }
}

/** The model's last turn, with what it cites for each criterion. */
export function finish(summary: string, evidence: readonly JsonRecord[] = []) {
  return call('task_complete', { outcome: 'done', summary, evidence: [...evidence] })
}

/** Something that a turn of the model waits for. */
export function gate() {
  let open = () => {}
  const opened = new Promise<void>(resolve => {
    open = resolve
  })
  return { open, opened }
}
