import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'
import { licences } from '../scripts/licences.mjs'
import { withoutNode } from '../scripts/withoutNode.mjs'
import { BRIDGE_VERSION } from '../src/shared/bridge/version.ts'

const page = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/** Tells the application which interface it came with: when it was built, and the version of the bridge it needs. */
const buildRecord: Plugin = {
  name: 'build-record',
  generateBundle() {
    const build = Number(new Date().toISOString().replace(/\D/g, '').slice(0, 12))
    const source = JSON.stringify({ build, bridge: BRIDGE_VERSION })
    this.emitFile({ type: 'asset', fileName: 'ui-build.json', source })
  },
}

/** The development server puts styles into the pages and talks to them. */
const developmentPolicy: Plugin = {
  name: 'development-policy',
  apply: 'serve',
  transformIndexHtml: html =>
    html
      .replace("style-src 'self'", "style-src 'self' 'unsafe-inline'")
      .replace("connect-src 'none'", "connect-src 'self'"),
}

/** The pages' policy allows neither inline scripts nor fonts from data addresses, so nothing is inlined. */
export default defineConfig({
  root: page('.'),
  base: './',
  plugins: [withoutNode, react(), buildRecord, licences('licences/packages.txt'), developmentPolicy],
  build: {
    // An older target rewrites light-dark() so that no part of a page can have a scheme of its own.
    target: 'chrome123',
    assetsInlineLimit: 0,
    modulePreload: false,
    chunkSizeWarningLimit: 2000,
    rollupOptions: { input: [page('index.html'), page('indicator.html')] },
  },
})
