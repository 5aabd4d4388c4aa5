import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pipeline } from 'node:stream'
import { createSecureContext, TLSSocket } from 'node:tls'

export interface CompanyNetwork {
  /** What the computer was set up with: the proxy, and the company's certificate among those that the system trusts. */
  readonly env: NodeJS.ProcessEnv
  /** Every host that the proxy was asked for, with its port. */
  readonly asked: readonly string[]
  /** Where a host of the outside world is played. */
  serve(host: string, origin: string): void
  stop(): void
}

/** A way out as many a company has it: one proxy, which finds the hosts and reads along with a certificate of its own. */
export async function startCompanyNetwork(folder: string): Promise<CompanyNetwork> {
  const [key, certificate] = [join(folder, 'company.key'), join(folder, 'company.crt')]
  const given = join(folder, 'company.cnf')
  writeFileSync(
    given,
    '[req]\ndistinguished_name=dn\nx509_extensions=v3\nprompt=no\n[dn]\nCN=Company\n[v3]\nbasicConstraints=critical,CA:TRUE\nsubjectAltName=DNS:api.anthropic.com,DNS:news.example\n',
  )
  const made = ['-x509', '-nodes', '-newkey', 'rsa:2048', '-days', '2', '-keyout', key, '-out', certificate]
  execFileSync('openssl', ['req', ...made, '-config', given], { stdio: 'ignore' })
  const secureContext = createSecureContext({ key: readFileSync(key), cert: readFileSync(certificate) })

  const asked: string[] = []
  const origins = new Map<string, string>()
  const outside = createServer((received, response) => {
    const origin = origins.get(received.headers.host ?? '')
    if (!origin) return void response.writeHead(404).end()
    const { method, headers, url = '/' } = received
    const sent = request(new URL(url, origin), { method, headers }, answer => {
      response.writeHead(answer.statusCode ?? 500, answer.headers)
      // What breaks off there breaks off here.
      pipeline(answer, response, () => {})
    })
    sent.on('error', () => response.destroy())
    received.pipe(sent)
  })
  const proxy = createServer((_, response) => void response.writeHead(403).end())
  proxy.on('connect', ({ url = '' }, socket) => {
    asked.push(url)
    socket.write('HTTP/1.1 200 Connection established\r\n\r\n')
    const secured = new TLSSocket(socket, { isServer: true, secureContext })
    secured.on('error', () => socket.destroy())
    outside.emit('connection', secured)
  })
  await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve))
  const { port } = proxy.address() as AddressInfo
  const address = `http://127.0.0.1:${port}`
  return {
    env: {
      HTTP_PROXY: address,
      HTTPS_PROXY: address,
      SSL_CERT_FILE: certificate,
      SSL_CERT_DIR: folder,
      NODE_EXTRA_CA_CERTS: undefined,
    },
    asked,
    serve: (host, origin) => void origins.set(host, origin),
    stop() {
      proxy.close()
      proxy.closeAllConnections()
    },
  }
}
