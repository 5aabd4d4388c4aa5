import { isRecord } from '@velmora/ground'
import {
  type Channel,
  type Expected,
  isPublishingTime,
  isSha256,
  isWholeNumber,
  type ManifestCheck,
  type SignedManifest,
  signatureOf,
} from '../signedManifest.ts'
import { isReleasePlatform, RELEASE_PLATFORMS, type ReleasePlatform } from './platforms.ts'
import { compareVersions, isPrerelease, isVersion } from './versions.ts'

/** An installer. */
export interface Artifact {
  readonly url: string
  readonly sha256: string
  readonly size: number
}

/** One version of Velmora, as it can be installed. */
export interface Build {
  readonly version: string
  readonly publishedAt: string
  readonly notes: readonly string[]
  readonly platforms: { readonly [Platform in ReleasePlatform]?: Artifact }
}

export interface Release extends Build {
  readonly v: 1
  readonly product: typeof PRODUCT
  readonly channel: Channel
  /** Older versions need a fresh installation. */
  readonly minimumFrom: string
  readonly nodeProtocol: number
  /** The version to go back to. */
  readonly rollback: Build | null
}

/** What the download host holds for a channel. */
export type ReleaseManifest = SignedManifest<Release>

const PRODUCT = 'velmora-desktop'
const MIN_INSTALLER = 2 ** 20
const MAX_INSTALLER = 2 ** 31
const MAX_NOTES = 20
const MAX_NOTE = 300

/**
 * Gives the release only when a trusted key signed it and it fits the channel. Fields that this version doesn't know
 * are dropped first, so that a later one can add some for itself.
 */
export async function verifyReleaseManifest(
  data: unknown,
  expected: Expected,
): Promise<ManifestCheck<Release>> {
  const { channel, keys, allowedHosts } = expected
  if (!isRecord(data)) return refused('The update information is not readable.')
  const { body, kid, sig } = data
  if (!isRecord(body) || typeof kid !== 'string' || typeof sig !== 'string')
    return refused('The update information is not signed.')
  if (body.v !== 1 || body.product !== PRODUCT)
    return refused('The update information is for another product.')
  // Only a text can surely be told.
  if (typeof body.channel !== 'string') return refused('The update information is malformed.')
  if (body.channel !== channel)
    return refused(`The update information is for the ${body.channel} channel, not ${channel}.`)
  const { minimumFrom, nodeProtocol, rollback } = body
  if (!validBuild(body, allowedHosts) || !isVersion(minimumFrom) || !isSafeInteger(nodeProtocol))
    return refused('The update information is malformed.')
  if (rollback !== null && !validBuild(rollback, allowedHosts))
    return refused('The rollback entry is malformed.')
  if (rollback && compareVersions(rollback.version, body.version) >= 0)
    return refused('The rollback entry is not an older version.')
  if (channel === 'stable' && isPrerelease(body.version))
    return refused('A prerelease cannot be on the stable channel.')

  const release: Release = {
    v: 1,
    product: PRODUCT,
    channel,
    ...buildOf(body),
    minimumFrom,
    nodeProtocol,
    rollback: rollback && buildOf(rollback),
  }
  try {
    const signature = await signatureOf('release-manifest', { body: release, kid, sig }, keys)
    if (signature === 'valid') return { ok: true, body: release }
    return refused(
      signature === 'untrusted'
        ? 'The update is signed with a key this app does not trust.'
        : 'The update signature does not match.',
    )
  } catch {
    return refused('The update signature could not be checked.')
  }
}

export function validBuild(build: unknown, allowedHosts: readonly string[]): build is Build {
  if (!isRecord(build) || !isVersion(build.version) || !isPublishingTime(build.publishedAt)) return false
  const { notes, platforms } = build
  if (!Array.isArray(notes) || notes.length > MAX_NOTES || !notes.every(isNote) || !isRecord(platforms))
    return false
  const offered = Object.entries(platforms)
  return (
    offered.length > 0 &&
    offered.every(
      ([platform, artifact]) =>
        isReleasePlatform(platform) && validArtifact(artifact, allowedHosts, platform),
    )
  )
}

export function validArtifact(
  artifact: unknown,
  allowedHosts: readonly string[],
  platform: ReleasePlatform = 'win32-x64',
): artifact is Artifact {
  if (!isRecord(artifact) || typeof artifact.url !== 'string' || !URL.canParse(artifact.url)) return false
  const { protocol, host, username, password, pathname } = new URL(artifact.url)
  return (
    protocol === 'https:' &&
    allowedHosts.includes(host) &&
    !username &&
    !password &&
    !/[?#]/.test(artifact.url) &&
    pathname.toLowerCase().endsWith(platform === 'win32-x64' ? '.exe' : '.zip') &&
    isSha256(artifact.sha256) &&
    isWholeNumber(artifact.size, MIN_INSTALLER, MAX_INSTALLER)
  )
}

function isNote(note: unknown): boolean {
  return typeof note === 'string' && note.length >= 1 && note.length <= MAX_NOTE
}

function isSafeInteger(value: unknown): value is number {
  return Number.isSafeInteger(value)
}

function buildOf({ version, publishedAt, notes, platforms }: Build): Build {
  const artifacts = RELEASE_PLATFORMS.flatMap(platform => {
    const artifact = platforms[platform]
    if (!artifact) return []
    const { url, sha256, size } = artifact
    return [[platform, { url, sha256, size }] as const]
  })
  return { version, publishedAt, notes, platforms: Object.fromEntries(artifacts) }
}

function refused(reason: string): ManifestCheck<never> {
  return { ok: false, reason }
}
