import { extname } from 'node:path'
import { build } from 'vite'
import config from '../vite.config.ts'

export interface BuiltFile {
  readonly contentType: string
  readonly body: string | Buffer
}

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
}

/**
 * The interface pages as the application ships them, by path, built in memory. Under the test runner React
 * comes with its warnings, which the tests treat as errors.
 */
export async function buildPages(otherPage?: string): Promise<ReadonlyMap<string, BuiltFile>> {
  const result = await build({
    ...config,
    configFile: false,
    logLevel: 'error',
    build: {
      ...config.build,
      ...(otherPage && { rollupOptions: { input: otherPage } }),
      write: false,
    },
  })
  const files = new Map<string, BuiltFile>()
  for (const output of Array.isArray(result) ? result : [result]) {
    if (!('output' in output)) continue
    for (const file of output.output) {
      const body = file.type === 'chunk' ? file.code : file.source
      files.set(`/${file.fileName}`, {
        contentType: CONTENT_TYPES[extname(file.fileName)] ?? 'application/octet-stream',
        body: typeof body === 'string' ? body : Buffer.from(body),
      })
    }
  }
  return files
}
