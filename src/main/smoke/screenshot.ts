import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { pause } from '@velmora/ground'
import type { AppWindow } from '@velmora/platform'
import { type Route, VIEWS } from '../../shared/route.ts'

interface Scene {
  readonly window: AppWindow
  readonly navigate: (target: Route) => void
  /** The task that this run started. */
  readonly taskId: string | undefined
  readonly env: NodeJS.ProcessEnv
}

/** Brings the page into the state that the environment asks for and saves a picture of it. Gives the file. */
export async function takeScreenshot(scene: Scene): Promise<string> {
  const { window, navigate, taskId, env } = scene
  const route = routeOf(env.VELMORA_SMOKE_VIEW?.trim() ?? '', taskId)
  if (route) navigate(route)
  const size = /^(\d{3,4})x(\d{3,4})$/.exec(env.VELMORA_SMOKE_WINDOW?.trim() ?? '')
  if (size) window.setContentSize(Number(size[1]), Number(size[2]))
  window.show(false)
  await pause(500)
  await act(window, env)

  const file = resolve(env.VELMORA_SMOKE_SCREENSHOT?.trim() ?? '')
  const picture = await window.page.capture()
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, picture)
  window.hide()
  return file
}

/** Clicks, types and scrolls as the user would before looking. */
async function act(window: AppWindow, env: NodeJS.ProcessEnv): Promise<void> {
  const steps = (env.VELMORA_SMOKE_CLICK ?? '').split('|').map(step => step.trim())
  for (const step of steps.filter(Boolean)) {
    const [selector = '', text] = step.split('=>')
    await window.page.run(text === undefined ? click(selector) : type(selector, text))
    await pause(400)
  }
  const intent = env.VELMORA_SMOKE_INTENT?.trim()
  if (intent) await window.page.run(type('textarea#command', intent.slice(0, 500)))
  await pause(1200)
  for (const selector of (env.VELMORA_SMOKE_CLICKS ?? '').split('|').filter(Boolean)) {
    await window.page.run(click(selector))
    await pause(700)
  }
  const offset = Number(env.VELMORA_SMOKE_SCROLL?.trim() || 0)
  if (Number.isFinite(offset) && offset > 0) {
    await window.page.run(
      `document.querySelector('.main')?.scrollTo({ top: ${Math.round(offset)}, behavior: 'instant' })`,
    )
    await pause(300)
  }
}

function routeOf(view: string, taskId: string | undefined): Route | null {
  if (view === 'task') return taskId ? { view: 'task', taskId } : null
  if (view.startsWith('task:')) return { view: 'task', taskId: view.slice('task:'.length) }
  if (view.startsWith('settings:')) return { view: 'settings', section: view.slice('settings:'.length) }
  const known = VIEWS.find(name => name === view)
  return known ? { view: known } : null
}

function click(selector: string): string {
  return `document.querySelector(${JSON.stringify(selector)})?.click()`
}

/** The interface takes a value as an edit only when it comes through the element's own setter. */
function type(selector: string, text: string): string {
  return `(() => {
  const field = document.querySelector(${JSON.stringify(selector)})
  if (!field) return
  const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')
  set.call(field, ${JSON.stringify(text)})
  field.dispatchEvent(new Event('input', { bubbles: true }))
})()`
}
