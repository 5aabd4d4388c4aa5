import { join } from 'node:path'
import { findBrowser } from '@velmora/platform'
import type { BrowserOptions } from '../launch/BrowserOptions.ts'

/** The browser that this computer has, with everything it keeps in one folder. */
export function realBrowser(folder: string): BrowserOptions {
  return {
    runtimePath: process.execPath,
    profileDir: join(folder, 'profile'),
    outputDir: join(folder, 'output'),
    channel: 'chromium',
    executablePath: findBrowser(process.env),
    sandbox: process.getuid?.() !== 0,
  }
}
