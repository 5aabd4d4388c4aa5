import { isRecord } from '@velmora/ground'
import {
  type Channel,
  type Expected,
  isPublishingTime,
  isSha256,
  isWholeNumber,
  type ManifestCheck,
  signatureOf,
} from '../signedManifest.ts'

export const UI_BUNDLE_EXTENSIONS: readonly string[] = [
  '.html',
  '.js',
  '.css',
  '.map',
  '.svg',
  '.png',
  '.woff2',
]
export const UI_BUNDLE_MAX_FILES = 500
/** Of one file, and of all together. */
export const UI_BUNDLE_MAX_BYTES = 40 * 2 ** 20
export const UI_BUNDLE_REQUIRED: readonly string[] = ['index.html', 'indicator.html']

export interface BundleFile {
  readonly path: string
  readonly sha256: string
  readonly size: number
}

/** One build of the interface. */
export interface UiBundle {
  readonly v: 1
  readonly product: typeof PRODUCT
  readonly channel: Channel
  /** When it was built: YYYYMMDDHHMM. */
  readonly build: number
  /** The version of the application's bridge that it needs. */
  readonly bridge: number
  readonly publishedAt: string
  /** The address of the folder that holds its files. */
  readonly base: string
  readonly files: readonly BundleFile[]
}

const PRODUCT = 'velmora-desktop-ui'
const MAX_BRIDGE = 1000

/** Gives the build only when a trusted key signed it, it fits the channel, and every file has its place. */
export async function verifyUiBundleManifest(
  data: unknown,
  expected: Expected,
): Promise<ManifestCheck<UiBundle>> {
  try {
    return await verify(data, expected)
  } catch {
    return refused('could not be checked')
  }
}

async function verify(data: unknown, expected: Expected): Promise<ManifestCheck<UiBundle>> {
  const { channel, keys, allowedHosts } = expected
  if (!isRecord(data)) return refused('is not readable')
  const { body, kid, sig } = data
  if (!isRecord(body) || typeof kid !== 'string' || typeof sig !== 'string') return refused('is not signed')
  const { build, bridge, publishedAt, base, files } = body
  if (body.v !== 1 || body.product !== PRODUCT) return refused('is for another product')
  if (body.channel !== channel) return refused(`is for the ${body.channel} channel, not ${channel}`)
  if (!isBuildNumber(build)) return refused('has no valid build number')
  if (!isWholeNumber(bridge, 1, MAX_BRIDGE)) return refused('names no valid bridge version')
  if (!isPublishingTime(publishedAt)) return refused('is malformed')
  if (!validBase(base, build, allowedHosts)) return refused('points at a host this app does not trust')
  if (!validFiles(files)) return refused('lists files this app will not accept')

  const bundle: UiBundle = {
    v: 1,
    product: PRODUCT,
    channel,
    build,
    bridge,
    publishedAt,
    base,
    files: files.map(({ path, sha256, size }) => ({ path, sha256, size })),
  }
  const signature = await signatureOf('ui-bundle', { body: bundle, kid, sig }, keys)
  if (signature === 'untrusted') return refused('is signed with a key this app does not trust')
  if (signature === 'wrong') return { ok: false, reason: 'The interface update signature does not match.' }
  return { ok: true, body: bundle }
}

export function isBuildNumber(value: unknown): value is number {
  const [, year, month, day, hour, minute] =
    /^(\d{4})(\d\d)(\d\d)(\d\d)(\d\d)$/.exec(typeof value === 'number' ? String(value) : '')?.map(Number) ??
    []
  return (
    isWholeNumber(year, 2020, 2199) &&
    isWholeNumber(month, 1, 12) &&
    isWholeNumber(day, 1, 31) &&
    isWholeNumber(hour, 0, 23) &&
    isWholeNumber(minute, 0, 59)
  )
}

export function validBase(base: unknown, build: number, allowedHosts: readonly string[]): base is string {
  return allowedHosts.some(host => base === `https://${host}/ui/${build}/`)
}

export function validFiles(files: unknown): files is readonly BundleFile[] {
  if (!Array.isArray(files) || files.length > UI_BUNDLE_MAX_FILES || !files.every(isBundleFile)) return false
  const paths = files.map(({ path }) => path)
  return (
    new Set(paths.map(path => path.toLowerCase())).size === paths.length &&
    files.reduce((sum, { size }) => sum + size, 0) <= UI_BUNDLE_MAX_BYTES &&
    UI_BUNDLE_REQUIRED.every(path => paths.includes(path))
  )
}

function isBundleFile(file: unknown): file is BundleFile {
  return (
    isRecord(file) &&
    isSafeUiPath(file.path) &&
    isSha256(file.sha256) &&
    isWholeNumber(file.size, 0, UI_BUNDLE_MAX_BYTES)
  )
}

/** A path that stays inside its folder on every system, of a kind that the interface is made of. */
export function isSafeUiPath(path: unknown): path is string {
  if (typeof path !== 'string' || path.length > 200) return false
  const segments = path.split('/')
  const isSafe = segments.every(segment => /^[A-Za-z0-9._@+-]+$/.test(segment) && !segment.endsWith('.'))
  const name = segments.at(-1)?.toLowerCase() ?? ''
  const dot = name.lastIndexOf('.')
  return isSafe && dot > 0 && UI_BUNDLE_EXTENSIONS.includes(name.slice(dot))
}

function refused(problem: string): ManifestCheck<never> {
  return { ok: false, reason: `The interface update ${problem}.` }
}
