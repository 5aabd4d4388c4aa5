import type { Page } from 'playwright-core'
import { type AppEvent, BRIDGE_METHODS } from '../../src/shared/bridge/index.ts'
import type { Route } from '../../src/shared/route.ts'
import { addressOf, type PageOptions } from './browser.ts'
import { sampleWorld } from './sampleWorld.ts'
import { type Answers, ScriptedBridge } from './scriptedBridge.ts'

export interface AppOptions extends PageOptions {
  /** Answers that differ from the sample world's. */
  readonly answers?: Answers
  /** Where the page starts; home when absent. */
  readonly route?: Route
  /** The start, or the loading of the screens after it, is meant to fail, so nothing waits for them. */
  readonly fails?: boolean
}

export interface TestApp {
  /** Playwright's page: `getByRole`, `keyboard`, `clock` and the like. */
  readonly page: Page
  readonly bridge: ScriptedBridge
  /** Sends an event of the main process and waits until the page has taken it in. */
  send(event: AppEvent): Promise<void>
  go(route: Route): Promise<void>
}

/** Opens the application's page with a scripted main process behind it. */
export async function openApp(page: Page, options: AppOptions): Promise<TestApp> {
  const bridge = new ScriptedBridge({ ...sampleWorld(), ...options.answers })
  if (options.route) startAt(bridge, options.route, options.answers ?? {})
  await connect(page, bridge)
  await page.goto(addressOf('index.html'))
  if (!options.fails) {
    await page.locator('html[data-app-ready="1"][data-screens-fetched="1"]').waitFor({ state: 'attached' })
  }

  const send = (event: AppEvent) => {
    const sent: unknown = event
    return page.evaluate(detail => {
      window.dispatchEvent(new CustomEvent('main-process', { detail }))
    }, sent)
  }
  return {
    page,
    bridge,
    send,
    go: target => send({ type: 'app.navigate', target }),
  }
}

function startAt(bridge: ScriptedBridge, pendingNavigation: Route, answers: Answers): void {
  const getAppState = answers.getAppState ?? sampleWorld().getAppState
  if (getAppState)
    bridge.answer({ getAppState: async () => ({ ...(await getAppState()), pendingNavigation }) })
}

/** Puts the bridge object into the page before its first script, each request answered by this process. */
async function connect(page: Page, bridge: ScriptedBridge): Promise<void> {
  await page.exposeFunction('askMainProcess', async (method: string, args: readonly unknown[]) => {
    try {
      return { value: await bridge.request(method, args) }
    } catch (error) {
      return { error: error instanceof Error ? error.message : String(error) }
    }
  })
  await page.addInitScript(methods => {
    const ask = Reflect.get(window, 'askMainProcess')
    const request =
      (method: string) =>
      async (...args: unknown[]) => {
        const answer = await ask(method, args)
        if ('error' in answer) throw new Error(answer.error)
        return answer.value
      }
    const onEvent = (listener: (event: unknown) => void) => {
      const hear = (event: Event) => listener((event as CustomEvent).detail)
      window.addEventListener('main-process', hear)
      return () => window.removeEventListener('main-process', hear)
    }
    Reflect.set(window, 'velmora', {
      ...Object.fromEntries(methods.map(method => [method, request(method)])),
      onEvent,
    })
  }, Object.keys(BRIDGE_METHODS))
}
