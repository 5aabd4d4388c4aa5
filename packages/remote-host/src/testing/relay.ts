import { createPublicKey, verify } from 'node:crypto'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { isRecord, textIn } from '@velmora/ground'
import { onTestFinished } from 'vitest'
import { type WebSocket, WebSocketServer } from 'ws'

type Message = Readonly<Record<string, unknown>>

/** A relay on loopback: it lets in whoever proves its key, and passes frames on by their address. */
export async function startRelay() {
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  await once(server, 'listening')
  onTestFinished(() => {
    for (const socket of server.clients) socket.terminate()
    server.close()
  })
  const devices = new Map<string, (frame: Message) => void>()
  const heard: Message[] = []
  let host: WebSocket | undefined
  let refusal = ''

  server.on('connection', socket => {
    const say = (message: Message) => socket.send(JSON.stringify(message))
    let key = ''
    socket.on('message', data => {
      const message: unknown = JSON.parse(String(data))
      if (!isRecord(message)) return
      heard.push(message)
      if (message.t === 'connect') {
        key = textIn(message, 'hostPublicKey')
        say(refusal ? { t: 'relay_error', message: refusal } : { t: 'challenge', nonce: 'prove it' })
      } else if (message.t === 'auth') {
        const publicKey = createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x: key }, format: 'jwk' })
        const signed = Buffer.from('velmora-relay-challenge:prove it')
        if (!verify(null, signed, publicKey, Buffer.from(textIn(message, 'sig'), 'base64url')))
          return socket.close()
        host = socket
        say({ t: 'connected', push: { vapidPublicKey: 'relay-key' } })
      } else if (message.t === 'push')
        say({ t: 'push_result', id: message.id, ok: message.endpoint !== 'dead', status: 0, gone: true })
      else if (isRecord(message.to) && isRecord(message.frame))
        devices.get(textIn(message.to, 'id'))?.(message.frame)
    })
  })

  return {
    url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Everything that the host sent. */
    heard,
    /** Joins a device; gives the way to send frames to the host. */
    join(deviceId: string, onFrame: (frame: Message) => void) {
      devices.set(deviceId, onFrame)
      return (hostId: string, frame: object) =>
        host?.send(
          JSON.stringify({
            v: 1,
            to: { role: 'host', id: hostId },
            from: { role: 'device', id: deviceId },
            frame,
          }),
        )
    },
    tellHost: (message: object) => host?.send(JSON.stringify(message)),
    /** How many hosts are connected. */
    hosts: () => server.clients.size,
    drop: () => host?.terminate(),
    /** The host's connection stands, but nothing comes through. */
    freeze: () => host?.pause(),
    refuse(reason: string) {
      refusal = reason
    },
  }
}

export type TestRelay = Awaited<ReturnType<typeof startRelay>>
