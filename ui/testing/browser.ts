import { join } from 'node:path'
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { findBrowser } from '../../packages/platform/src/browser/findBrowser.ts'
import type { BuiltFile } from './pages.ts'
import { NOW } from './samples.ts'

const ORIGIN = 'https://velmora.test'

export function launchBrowser(): Promise<Browser> {
  return chromium.launch({
    executablePath: findBrowser(process.env),
    // Chromium refuses to run as root with its sandbox.
    chromiumSandbox: process.getuid?.() !== 0,
  })
}

export interface PageOptions {
  readonly width?: number
  readonly height?: number
  readonly reducedMotion?: boolean
  /** Leaves the page with the machine's own clock, for measuring. */
  readonly realClock?: boolean
}

export interface ServedPage {
  readonly page: Page
  /** Whatever the page must never do: errors, console errors and violations of its policy. */
  readonly problems: readonly string[]
}

/** An empty page that will find the built files, and nothing else, under the policy that the pages state. */
export async function preparePage(
  browser: Browser,
  files: ReadonlyMap<string, BuiltFile>,
  options: PageOptions = {},
): Promise<ServedPage> {
  const context = await browser.newContext({
    viewport: { width: options.width ?? 1200, height: options.height ?? 800 },
    reducedMotion: options.reducedMotion ? 'reduce' : 'no-preference',
    locale: 'en-GB',
    timezoneId: 'UTC',
    // The application refuses its pages everything, the clipboard too.
    permissions: [],
  })
  await serve(context, files)
  const page = await context.newPage()
  const problems: string[] = []
  page.on('pageerror', error => problems.push(`Page error: ${error.message}`))
  page.on('console', message => {
    if (message.type() === 'error') problems.push(`Console error: ${message.text()}`)
  })
  if (!options.realClock) await page.clock.install({ time: NOW })
  return { page, problems }
}

export function addressOf(page: string): string {
  return `${ORIGIN}/${page}`
}

/** For `evaluate`: whether the start of an element can be seen, neither scrolled away nor covered. */
export function isInSight(element: Element): boolean {
  const { x, y } = element.getBoundingClientRect()
  return element === document.elementFromPoint(x + 2, y + 2)
}

/** For `evaluate`: whether an element has the keyboard's focus. */
export function isFocused(element: Element): boolean {
  return element === document.activeElement
}

/** What the main process asks before it reloads the page: whether nothing would be lost. */
export function mayReload(page: Page): Promise<boolean> {
  return page.evaluate(() => document.dispatchEvent(new Event('velmora-reload', { cancelable: true })))
}

/** Saves what the page shows into the folder that VELMORA_PICTURES names; without it, does nothing. */
export async function savePicture(page: Page, name: string): Promise<void> {
  const folder = process.env.VELMORA_PICTURES
  if (folder) await page.screenshot({ path: join(folder, `${name}.png`) })
}

async function serve(context: BrowserContext, files: ReadonlyMap<string, BuiltFile>): Promise<void> {
  await context.route('**/*', route => {
    const file = files.get(new URL(route.request().url()).pathname)
    if (!file) return route.fulfill({ status: 404, body: 'Not found' })
    const headers: Record<string, string> = {
      'X-Content-Type-Options': 'nosniff',
      'Access-Control-Allow-Origin': '*',
    }
    if (typeof file.body === 'string' && file.contentType.startsWith('text/html')) {
      headers['Content-Security-Policy'] = `${policyOf(file.body)}; frame-ancestors 'none'`
    }
    return route.fulfill({ status: 200, contentType: file.contentType, headers, body: file.body })
  })
}

function policyOf(html: string): string {
  const policy = /http-equiv="Content-Security-Policy"\s+content="([^"]+)"/.exec(html)?.[1]
  if (!policy) throw new Error('The page states no content-security policy.')
  return policy
}
