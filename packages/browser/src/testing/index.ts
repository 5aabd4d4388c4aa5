// For tests that drive a real browser.

export * from './localSite.ts'
export * from './realBrowser.ts'
