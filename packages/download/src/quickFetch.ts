import type { DownloadFetch } from './requestFile.ts'

/**
 * Asks for a file with half of what the platform's `fetch` takes for each byte. The HTTP client is large and not
 * needed for the program to start, so the first download loads it.
 */
export const quickFetch: DownloadFetch = async (url, { headers, signal }) => {
  const { request } = await import('undici')
  const { statusCode, headers: received, body } = await request(url, { headers, signal })
  // A body that nobody reads to its end fails; whoever reads it hears that too.
  body.on('error', () => {})
  return {
    status: statusCode,
    headers: { get: name => [received[name]].flat()[0] ?? null },
    body: {
      [Symbol.asyncIterator]: () => body[Symbol.asyncIterator](),
      cancel: () => body.dump(),
    },
  }
}
