import type { ReleasePlatform } from './platforms.ts'
import type { Artifact, Release } from './releaseManifest.ts'
import { compareVersions } from './versions.ts'

export type Decision =
  | { readonly kind: 'none'; readonly reason: string }
  | { readonly kind: 'update'; readonly build: Release; readonly artifact: Artifact }
  | {
      readonly kind: 'reinstall'
      readonly build: Release
      readonly artifact: Artifact
      readonly reason: string
    }

/** What a release means for the version that is installed here. */
export function decideUpdate(
  build: Release,
  installed: string,
  platform: ReleasePlatform = 'win32-x64',
): Decision {
  const artifact = build.platforms[platform]
  if (!artifact) return { kind: 'none', reason: 'No build for this computer in this release.' }
  if (compareVersions(build.version, installed) <= 0)
    return { kind: 'none', reason: `Velmora ${installed} is up to date.` }
  if (compareVersions(installed, build.minimumFrom) >= 0) return { kind: 'update', build, artifact }
  const reason = `Velmora ${build.version} needs a fresh install from ${installed}; your data is kept.`
  return { kind: 'reinstall', build, artifact, reason }
}
