export const RELEASE_PLATFORMS = ['win32-x64', 'darwin-arm64'] as const

/** A kind of computer that releases are built for. */
export type ReleasePlatform = (typeof RELEASE_PLATFORMS)[number]

export function isReleasePlatform(name: string): name is ReleasePlatform {
  return RELEASE_PLATFORMS.some(platform => platform === name)
}

export function releasePlatformOf(system: string, processor: string): ReleasePlatform | undefined {
  return RELEASE_PLATFORMS.find(platform => platform === `${system}-${processor}`)
}

/** Where the newest release of a channel is announced. */
export function channelFileName(channel: string, platform: ReleasePlatform): string {
  return platform === 'win32-x64' ? `${channel}.json` : `${channel}-${platform}.json`
}

export function installerName(version: string, platform: ReleasePlatform): string {
  return platform === 'win32-x64' ? `Velmora-Setup-${version}.exe` : `Velmora-${version}-mac.zip`
}
