import { createHash } from 'node:crypto'
import { cp, readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { hashFileInto } from '@velmora/download'
import { ifPresent } from '@velmora/ground'
import {
  channelFileName,
  installerName,
  isReleasePlatform,
  type ReleasePlatform,
} from '../releases/platforms.ts'
import {
  type Artifact,
  type Build,
  type Release,
  type ReleaseManifest,
  verifyReleaseManifest,
} from '../releases/releaseManifest.ts'
import { compareVersions } from '../releases/versions.ts'
import { type Announcement, announce, announcement, type Publication } from './Publication.ts'
import { signManifest } from './SigningKey.ts'

export interface NewRelease {
  readonly version: string
  readonly notes: readonly string[]
  /** Older versions need a fresh installation. */
  readonly minimumFrom: string
  /** Files, by the kind of computer that they are for. */
  readonly installers: { readonly [Platform in ReleasePlatform]?: string }
}

const NODE_PROTOCOL = 1

/** Publishes installers, and the release before as the one to go back to. */
export async function publishRelease(release: NewRelease, publication: Publication): Promise<void> {
  const { version, notes, minimumFrom } = release
  const { out, origin, channel, key } = publication
  const platforms: { [Platform in ReleasePlatform]?: Artifact } = {}
  const files = new Map<string, string>()
  for (const [platform, file] of Object.entries(release.installers)) {
    if (!isReleasePlatform(platform)) continue
    const path = `releases/${version}/${installerName(version, platform)}`
    files.set(path, file)
    const hash = createHash('sha256')
    await hashFileInto(file, hash)
    const { size } = await stat(file)
    platforms[platform] = { url: `${origin}/${path}`, sha256: hash.digest('hex'), size }
  }
  const build = { version, publishedAt: new Date().toISOString(), notes, platforms }
  const news: Announcement[] = []
  // Each kind of computer has its own file and may have missed a release.
  for (const platform of Object.keys(platforms).filter(isReleasePlatform)) {
    const path = `channels/${channelFileName(channel, platform)}`
    const body: Release = {
      v: 1,
      product: 'velmora-desktop',
      channel,
      ...build,
      minimumFrom,
      nodeProtocol: NODE_PROTOCOL,
      rollback: await releaseBefore(version, join(out, path)),
    }
    const manifest = await signManifest('release-manifest', body, key)
    news.push(await announcement(path, manifest, publication, verifyReleaseManifest))
  }
  for (const [path, file] of files) await cp(file, join(out, path))
  for (const each of news) await announce(each, publication)
}

/** The announced release, or the one before it when that is published again. */
async function releaseBefore(version: string, file: string): Promise<Build | null> {
  const text = await ifPresent(readFile(file, 'utf8'))
  if (text === undefined) return null
  const { body }: ReleaseManifest = JSON.parse(text)
  if (compareVersions(body.version, version) > 0)
    throw new Error(
      `Nothing was published, since ${body.version} is announced already and nobody would go back to ${version}.`,
    )
  const before = [body, body.rollback].find(build => build && compareVersions(build.version, version) < 0)
  if (!before) return null
  const { publishedAt, notes, platforms } = before
  return { version: before.version, publishedAt, notes, platforms }
}
