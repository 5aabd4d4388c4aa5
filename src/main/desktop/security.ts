import type { Logger } from '@velmora/ground'
import type { Platform } from '@velmora/platform'
import { isDevUiRequest } from './protocol.ts'

/** Keeps every page from the network and writes down what pages tried. */
export function hardenApp(platform: Pick<Platform, 'guard'>, log: Logger): void {
  platform.guard({
    request(url) {
      const allowed = isDevUiRequest(url)
      if (!allowed) log.warn(`blocked remote request to ${url.slice(0, 200)}`)
      return allowed
    },
    refused(attempt, url) {
      const what = attempt === 'navigation' ? 'navigation to' : 'new window for'
      log.warn(`blocked ${what} ${url.slice(0, 200)}`)
    },
  })
}
