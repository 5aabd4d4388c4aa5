import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { ifPresent, messageOf } from '@velmora/ground'
import type { XProperty, XReply, XServer } from 'x11'

/** A connection to the X11 display, opened when it is first needed. */
export interface Display {
  /** Null when there is no such display here; that is logged once. */
  connect(): Promise<XServer | null>
  /** Resolves when a display that was there goes away, as it does when the user's session ends. */
  readonly lost: Promise<void>
  close(): Promise<void>
}

export function createDisplay(address: string | undefined, warn: (text: string) => void): Display {
  let connection: Promise<XServer | null> | null = null
  let closing = false
  let lose = (): void => {}
  const lost = new Promise<void>(resolve => {
    lose = resolve
  })

  const open = async (): Promise<XServer | null> => {
    if (!address) return null
    try {
      const { createClient } = await import('x11')
      const options = { display: address, ...((await keysAreReadable()) ? {} : { auth: {} }) }
      return await new Promise<XServer>((resolve, reject) => {
        const client = createClient(options, (error, server) => (error ? reject(error) : resolve(server)))
        // A display that goes away must not end the program.
        client.on('error', reject)
        client.on('end', () => !closing && lose())
      })
    } catch (error) {
      warn(`the display ${address} cannot be used: ${messageOf(error)}`)
      return null
    }
  }

  return {
    lost,
    connect() {
      connection ??= open()
      return connection
    },
    async close() {
      closing = true
      const server = await connection
      server?.client.terminate()
      connection = Promise.resolve(null)
    },
  }
}

/**
 * The client waits for ever when it can't read the user's keys to displays, as after a program that root started made
 * the file. Most displays let the user in without one.
 */
function keysAreReadable(): Promise<boolean> {
  const file = process.env.XAUTHORITY || join(homedir(), '.Xauthority')
  return ifPresent(readFile(file)).then(
    () => true,
    () => false,
  )
}

/** The answer to one request, as a promise. */
export function ask<T>(request: (reply: XReply<T>) => void): Promise<T> {
  return new Promise((resolve, reject) => {
    request((error, value) => {
      if (error) reject(error)
      else resolve(value)
      return true
    })
  })
}

/** What programs and the window manager tell everybody; empty when nobody has set it. */
export async function readRootProperty({ client, screen }: XServer, name: string): Promise<Buffer> {
  const atom = await ask<number>(reply => client.InternAtom(false, name, reply))
  const anyType = 0
  const words = 65_536
  const { data } = await ask<XProperty>(reply =>
    client.GetProperty(0, screen[0].root, atom, anyType, 0, words, reply),
  )
  return data
}
