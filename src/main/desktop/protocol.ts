import { readFile } from 'node:fs/promises'
import { extname, resolve } from 'node:path'
import { isPathWithin } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import type { Platform, SchemeAnswer, SchemeRequest } from '@velmora/platform'

const APP_SCHEME = 'app'
const APP_HOST = 'velmora'

const CONTENT_SECURITY_POLICY = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self'",
  "img-src 'self' data:",
  "font-src 'self'",
  "connect-src 'none'",
  "media-src 'none'",
  "object-src 'none'",
  "frame-src 'none'",
  "worker-src 'none'",
  "manifest-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join('; ')

/** The folders that the interface's pages are given files from. */
export interface ServedFolders {
  readonly pages: string
  /** What the agent's browser saved; only its pictures are served. */
  readonly screenshots: string
}

/** Files with any other extension are not served. */
export const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

const PICTURE_TYPES: Readonly<Record<string, string>> = { '.png': 'image/png', '.jpeg': 'image/jpeg' }
const SCREENSHOTS = 'screenshots/'

const NOT_FOUND: SchemeAnswer = { status: 404, headers: {}, body: Buffer.from('Not found') }

let devUiOrigin: string | null = null

/** Must run before the platform is ready. */
export function registerAppScheme({ scheme }: Pick<Platform, 'scheme'>): void {
  scheme.register(APP_SCHEME)
}

/** Serves the interface's pages from folders that may change between two requests. */
export function serveApp(
  { scheme }: Pick<Platform, 'scheme'>,
  folders: () => ServedFolders,
  log: Logger,
): void {
  scheme.serve(request => answerAppRequest(request, folders(), log))
}

export async function answerAppRequest(
  { method, url }: SchemeRequest,
  folders: ServedFolders,
  log: Logger,
): Promise<SchemeAnswer> {
  if (method !== 'GET' && method !== 'HEAD') return { status: 405, headers: {} }
  const found = resolveAppFile(folders, url)
  if (!found) {
    log.warn(`refused app request for ${url.slice(0, 200)}`)
    return NOT_FOUND
  }
  const body = await readFile(found.file).catch(() => null)
  if (!body) return NOT_FOUND
  const headers = {
    'Content-Type': found.type,
    'X-Content-Type-Options': 'nosniff',
    'Cache-Control': 'no-cache',
    ...(found.type === CONTENT_TYPES['.html'] && { 'Content-Security-Policy': CONTENT_SECURITY_POLICY }),
  }
  return { status: 200, headers, ...(method === 'GET' && { body }) }
}

/** The file that an address names, or null when it names none that may be served. */
function resolveAppFile({ pages, screenshots }: ServedFolders, url: string) {
  const path = isAppUrl(url) ? decodePath(new URL(url).pathname) : null
  const name = path?.replace(/^[/\\]+/, '')
  if (!name || name.includes('\0')) return null
  const isPicture = name.startsWith(SCREENSHOTS)
  const base = resolve(isPicture ? screenshots : pages)
  const file = resolve(base, isPicture ? name.slice(SCREENSHOTS.length) : name)
  if (file === base || !isPathWithin(file, base)) return null
  const type = (isPicture ? PICTURE_TYPES : CONTENT_TYPES)[extname(file).toLowerCase()]
  return type ? { file, type } : null
}

export function appUrl(page: string): string {
  return `${APP_SCHEME}://${APP_HOST}/${page}`
}

export function isAppUrl(url: string): boolean {
  const parsed = parseUrl(url)
  return parsed?.protocol === `${APP_SCHEME}:` && parsed.host === APP_HOST
}

/** Where the main window finds the interface. */
export function interfaceUrl(): string {
  return devUiOrigin ? `${devUiOrigin}/` : appUrl('index.html')
}

export function isUiUrl(url: string): boolean {
  return isAppUrl(url) || (devUiOrigin !== null && parseUrl(url)?.origin === devUiOrigin)
}

/** A checkout may load its interface from a development server on this computer; an installed build never does. */
export function parseDevUiOrigin(value: string | undefined, packaged: boolean): string | null {
  const url = packaged ? null : parseUrl(value?.trim() ?? '')
  if (url?.protocol !== 'http:' || !['localhost', '127.0.0.1'].includes(url.hostname) || !url.port)
    return null
  const isBare = url.pathname === '/' && !url.username && !url.password && !/[?#]/.test(url.href)
  return isBare ? url.origin : null
}

export function setDevUiOrigin(origin: string | null): void {
  devUiOrigin = origin
}

export function getDevUiOrigin(): string | null {
  return devUiOrigin
}

export function isDevUiRequest(url: string, devOrigin = devUiOrigin): boolean {
  const parsed = parseUrl(url)
  if (!devOrigin || !parsed || !['http:', 'ws:'].includes(parsed.protocol)) return false
  return `http://${parsed.host}` === devOrigin
}

function parseUrl(text: string): URL | null {
  return URL.canParse(text) ? new URL(text) : null
}

function decodePath(path: string): string | null {
  try {
    return decodeURIComponent(path)
  } catch {
    return null
  }
}
