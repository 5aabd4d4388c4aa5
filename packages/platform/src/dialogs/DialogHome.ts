import inter from '@fontsource-variable/inter/files/inter-latin-wght-normal.woff2?inline'
import type { PageRequest } from '../browser/PageRequest.ts'
import type { SchemeAnswer } from '../platform.ts'
import type { PageHome } from '../windows/PageHome.ts'
import styles from './dialog.css?raw'
import { html, type Markup } from './markup.ts'

/** No interface build can answer or imitate what comes from here: the interface's pages can't even reach it. */
export const DIALOG_ADDRESS = 'https://velmora.dialog.invalid/'

/** The one page of a window of the layer's own. */
export class DialogHome implements PageHome {
  readonly #files: Readonly<Record<string, { readonly type: string; readonly body: Buffer }>>

  constructor(title: string, content: Markup) {
    const page = html`<!doctype html>
<html lang="en">
  <meta charset="utf-8">
  <title>${title}</title>
  <link rel="stylesheet" href="dialog.css">
  <body>${content}</body>
</html>`
    this.#files = {
      '/': { type: 'text/html; charset=utf-8', body: Buffer.from(page.text) },
      '/dialog.css': { type: 'text/css; charset=utf-8', body: Buffer.from(styles) },
      '/inter.woff2': { type: 'font/woff2', body: Buffer.from(inter.replace(/^.*,/, ''), 'base64') },
    }
  }

  answer({ url }: PageRequest): Promise<SchemeAnswer> | null {
    const file = url.startsWith(DIALOG_ADDRESS) && this.#files[new URL(url).pathname]
    if (!file) return null
    const policy =
      "default-src 'none'; style-src 'self'; font-src 'self'; img-src 'self'; base-uri 'none'; form-action 'none'"
    const headers = { 'Content-Type': file.type, 'Content-Security-Policy': policy }
    return Promise.resolve({ status: 200, headers, body: file.body })
  }

  toWeb = (url: string): string => url
  fromWeb = (webAddress: string): string => webAddress
  request = (): boolean => false
  refused(): void {}
}
