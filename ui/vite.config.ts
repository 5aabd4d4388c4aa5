import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

const page = (name: string) => fileURLToPath(new URL(name, import.meta.url))

/** The pages' policy allows neither inline scripts nor fonts from data addresses, so nothing is inlined. */
export default defineConfig({
  root: page('.'),
  base: './',
  plugins: [react()],
  build: {
    // An older target rewrites light-dark() so that no part of a page can have a scheme of its own.
    target: 'chrome123',
    assetsInlineLimit: 0,
    modulePreload: false,
    chunkSizeWarningLimit: 2000,
    rollupOptions: { input: [page('index.html'), page('indicator.html')] },
  },
})
