import { messageOf } from '@velmora/ground'
import { BrowserToolProvider } from './BrowserToolProvider.ts'
import { type BrowserOptions, type BrowserSettings, resolveBrowserOptions } from './launch/BrowserOptions.ts'

/** Fails when the options are wrong or the automation server isn't installed. Nothing is started yet. */
export function createBrowserProvider(options: BrowserOptions): BrowserToolProvider {
  return new BrowserToolProvider(resolveOptions(options))
}

function resolveOptions(options: BrowserOptions): BrowserSettings {
  try {
    return resolveBrowserOptions(options)
  } catch (error) {
    if (!/Cannot find (?:module|package)/i.test(messageOf(error))) throw error
    throw new Error('The browser component is not installed with Velmora. Install Velmora again.', {
      cause: error,
    })
  }
}
