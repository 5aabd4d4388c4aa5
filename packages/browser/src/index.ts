// A browser of the agent's own, driven through an outside automation server.

export { createBrowserProvider } from './createBrowserProvider.ts'
export type { BrowserChannel, BrowserOptions } from './launch/BrowserOptions.ts'
export { resolveServerScript } from './launch/resolveServerScript.ts'
