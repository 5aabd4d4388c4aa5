import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export type Answer = (request: IncomingMessage, response: ServerResponse) => void

export interface FileHost {
  readonly origin: string
  /** Each request, by its path and the part of the file that it asked for. */
  readonly requests: { readonly path: string; readonly range: string | undefined }[]
  /** Serves a file from now on, in parts where asked. */
  add(path: string, content: Uint8Array): string
  /** Answers the next requests in its place, one each. */
  misbehave(...answers: readonly Answer[]): void
  close(): Promise<void>
}

/** A host of downloads on this computer, which can break in all the ways of a real one. */
export async function startFileHost(): Promise<FileHost> {
  const files = new Map<string, Uint8Array>()
  const pending: Answer[] = []
  const requests: FileHost['requests'] = []
  const server = createServer((request, response) => {
    const { url = '', headers } = request
    requests.push({ path: url, range: headers.range })
    const special = pending.shift()
    if (special) special(request, response)
    else serve(files.get(url), headers.range, response)
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const origin = `http://127.0.0.1:${port}`
  return {
    origin,
    requests,
    add(path, content) {
      files.set(path, content)
      return origin + path
    },
    misbehave: (...answers) => void pending.push(...answers),
    async close() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}

function serve(file: Uint8Array | undefined, range: string | undefined, response: ServerResponse): void {
  if (!file) return void response.writeHead(404).end()
  const start = Number(/^bytes=(\d+)-$/.exec(range ?? '')?.[1] ?? 0)
  const part = file.subarray(start)
  response.writeHead(start > 0 ? 206 : 200, {
    'content-length': part.length,
    ...(start > 0 && { 'content-range': `bytes ${start}-${file.length - 1}/${file.length}` }),
  })
  response.end(part)
}
