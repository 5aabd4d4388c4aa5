import { posix, win32 } from 'node:path'

// Asked at every use, so that a test can see the program on another system.

export function isWindows(): boolean {
  return process.platform === 'win32'
}

/** The path rules of this system. */
export function systemPath(): typeof posix {
  return isWindows() ? win32 : posix
}
