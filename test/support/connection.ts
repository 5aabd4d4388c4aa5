import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { connect, createServer, type Socket } from 'node:net'

/** A line to a service of this computer that can be cut and mended. */
export interface Connection {
  readonly origin: string
  cut(): Promise<void>
  mend(): Promise<void>
}

/** The service may begin later; its address is asked for at each connection. */
export async function connectionTo(service: () => string): Promise<Connection> {
  const open = new Set<Socket>()
  const join = (from: Socket, to: Socket) => {
    open.add(from)
    from.on('error', () => {})
    from.on('close', () => {
      open.delete(from)
      to.destroy()
    })
    from.pipe(to)
  }
  const server = createServer(near => {
    const far = connect(Number(new URL(service()).port), '127.0.0.1')
    join(near, far)
    join(far, near)
  })
  const listen = async (port: number) => {
    server.listen(port, '127.0.0.1')
    await once(server, 'listening')
  }
  await listen(0)
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${port}`,
    mend: () => listen(port),
    async cut() {
      server.close()
      for (const socket of open) socket.destroy()
      await once(server, 'close')
    },
  }
}
