import { createDecipheriv, createECDH, hkdfSync, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

/** The push service of one browser, on loopback, with the browser behind it that alone can read what comes. */
export async function startPushService() {
  const browser = createECDH('prime256v1')
  browser.generateKeys()
  const auth = randomBytes(16)
  const received: unknown[] = []

  function open(sealed: Buffer): unknown {
    const salt = sealed.subarray(0, 16)
    const sender = sealed.subarray(21, 21 + sealed.readUInt8(20))
    const text = sealed.subarray(21 + sender.length)
    const info = Buffer.concat([Buffer.from('WebPush: info\0'), browser.getPublicKey(), sender])
    const key = Buffer.from(hkdfSync('sha256', browser.computeSecret(sender), auth, info, 32))
    const derive = (use: string, length: number) =>
      Buffer.from(hkdfSync('sha256', key, salt, `Content-Encoding: ${use}\0`, length))
    const cipher = createDecipheriv('aes-128-gcm', derive('aes128gcm', 16), derive('nonce', 12))
    cipher.setAuthTag(text.subarray(-16))
    const padded = Buffer.concat([cipher.update(text.subarray(0, -16)), cipher.final()])
    return JSON.parse(padded.subarray(0, padded.lastIndexOf(2)).toString())
  }

  const server = createServer(async (request, answer) => {
    received.push(open(await buffer(request)))
    answer.writeHead(201).end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => {
    server.close()
  })
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const keys = { p256dh: browser.getPublicKey('base64url'), auth: auth.toString('base64url') }
  return {
    origin,
    /** What the browser gives to the device's page, which sends it to the computer. */
    subscription: { endpoint: `${origin}/phone`, keys },
    /** The notifications, as the device shows them. */
    received,
  }
}
