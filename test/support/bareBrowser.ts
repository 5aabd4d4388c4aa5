import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { findBrowser } from '../../packages/platform/src/browser/findBrowser.ts'

const EMPTY_PAGE = `<!doctype html><title>Empty</title><script>
  requestAnimationFrame(() => requestAnimationFrame(() => fetch('/drawn')))
</script>`

/** How long the browser alone takes to draw an empty application window, in milliseconds from its start. */
export async function timeBareBrowser(profile: string, env: NodeJS.ProcessEnv): Promise<number> {
  let drawn = (): void => undefined
  const isDrawn = new Promise<void>(resolve => {
    drawn = resolve
  })
  const server = createServer((request, response) => {
    if (request.url === '/drawn') drawn()
    response.setHeader('content-type', 'text/html')
    response.end(EMPTY_PAGE)
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

  const start = performance.now()
  const browser = spawn(
    findBrowser(env),
    [`--user-data-dir=${profile}`, '--no-first-run', ...root, `--app=http://127.0.0.1:${port}/`],
    { env, stdio: 'ignore' },
  )
  const ended = once(browser, 'exit')
  await isDrawn
  const time = performance.now() - start
  browser.kill()
  await ended
  server.closeAllConnections()
  server.close()
  return time
}
