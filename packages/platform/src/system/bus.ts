import type { Message, MessageBus, Variant } from '@particle/dbus-next'
import { inTime, messageOf } from '@velmora/ground'
import type { Off } from '../platform.ts'

/** A connection to one of the desktop's message buses, opened when it is first needed. */
export interface Bus {
  /** Null when there is no such bus here, or no longer. That answer comes quickly, stays, and is logged once. */
  connect(): Promise<BusConnection | null>
  close(): Promise<void>
}

/** An object on the bus: the name of the program that owns it, its path, and one of its interfaces. */
export interface BusObject {
  readonly name: string
  readonly path: string
  readonly interface: string
}

/** What we put on the bus for others to read and call. */
interface ServedObject {
  readonly properties: Readonly<Record<string, { readonly type: string; readonly read: () => unknown }>>
  readonly methods: Readonly<
    Record<
      string,
      { readonly takes?: string; readonly gives?: string; readonly run: (...args: unknown[]) => unknown }
    >
  >
}

type Library = typeof import('@particle/dbus-next')

/** A desktop that is just starting up takes its time. */
const CONNECT_TIMEOUT_MS = 10_000
const CALL_TIMEOUT_MS = 5000
const DAEMON: BusObject = {
  name: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
}

export function createBus(
  name: 'session' | 'system',
  address: string | undefined,
  warn: (text: string) => void,
): Bus {
  let connection: Promise<BusConnection | null> | null = null

  const open = async (): Promise<BusConnection | null> => {
    try {
      if (!address) throw new Error('its address is not known')
      // Loaded late: it costs the start of the program more than all the rest of this layer.
      const library = await import('@particle/dbus-next')
      const bus = library.sessionBus({ busAddress: address, authMethods: ['EXTERNAL'] })
      // Each signal that is listened to needs one.
      bus.setMaxListeners(0)
      const connected = new Promise<void>((resolve, reject) => {
        bus.on('connect', resolve)
        // Stays for good: a bus that goes away must not end the program.
        bus.on('error', reject)
      })
      await inTime(connected, CONNECT_TIMEOUT_MS, 'no answer')
      const opened = new BusConnection(library, bus)
      void opened.lost.then(() => {
        connection = Promise.resolve(null)
      })
      return opened
    } catch (error) {
      warn(`the ${name} bus cannot be used: ${messageOf(error)}`)
      return null
    }
  }

  return {
    connect() {
      connection ??= open()
      return connection
    },
    async close() {
      const open = await connection
      open?.end()
      connection = Promise.resolve(null)
    },
  }
}

export class BusConnection {
  /** Resolves when nothing can be heard from the bus any more. */
  readonly lost: Promise<void>
  readonly #library: Library
  readonly #bus: MessageBus

  constructor(library: Library, bus: MessageBus) {
    this.#library = library
    this.#bus = bus
    this.lost = new Promise(resolve => bus._connection.stream.once('close', () => resolve()))
  }

  variant(type: string, value: unknown): Variant {
    return new this.#library.Variant(type, value)
  }

  /** Calls a method with arguments of the given D-Bus types and answers what it returns. */
  async call(
    to: BusObject,
    member: string,
    types = '',
    args: readonly unknown[] = [],
  ): Promise<readonly unknown[]> {
    const { name: destination, path, interface: name } = to
    const message = new this.#library.Message({
      destination,
      path,
      interface: name,
      member,
      signature: types,
      body: [...args],
    })
    const problem = `${destination} did not answer ${member}`
    const reply = await inTime(this.#bus.call(message), CALL_TIMEOUT_MS, problem)
    return reply?.body ?? []
  }

  async property(of: BusObject, name: string): Promise<unknown> {
    const properties = { ...of, interface: 'org.freedesktop.DBus.Properties' }
    const [value] = await this.call(properties, 'Get', 'ss', [of.interface, name])
    return insideVariant(value)
  }

  /**
   * Hears a signal of an object, also when its program starts later. Only the owner of the object's name is
   * believed: any program on the bus can send a signal that looks the same. With `first`, only signals whose
   * first argument is that text wake the program.
   */
  async listen(
    from: BusObject,
    member: string,
    listener: (...args: readonly unknown[]) => void,
    first?: string,
  ): Promise<Off> {
    const heard = async (message: Message): Promise<void> => {
      const { path, interface: name } = message
      if (message.member !== member || name !== from.interface || path !== from.path) return
      if (message.type !== this.#library.MessageType.SIGNAL) return
      if (first !== undefined && message.body[0] !== first) return
      if ((await this.ownerOf(from.name)) === message.sender) listener(...message.body)
    }
    const rule = [
      `type='signal',sender='${from.name}',path='${from.path}'`,
      `interface='${from.interface}',member='${member}'`,
      ...(first === undefined ? [] : [`arg0='${first}'`]),
    ].join()
    this.#bus.on('message', heard)
    await this.call(DAEMON, 'AddMatch', 's', [rule])
    return () => {
      this.#bus.off('message', heard)
      this.call(DAEMON, 'RemoveMatch', 's', [rule]).catch(() => undefined)
    }
  }

  /** The connection that owns a name, or null. */
  async ownerOf(name: string): Promise<string | null> {
    const [owner] = await this.call(DAEMON, 'GetNameOwner', 's', [name]).catch(() => [])
    return typeof owner === 'string' ? owner : null
  }

  /** Tells whether a program owns the name: once now, and then at every change. */
  async follow(name: string, listener: (present: boolean) => void): Promise<Off> {
    const changed = (_name: unknown, _before: unknown, after: unknown): void => listener(after !== '')
    const off = await this.listen(DAEMON, 'NameOwnerChanged', changed, name)
    listener((await this.ownerOf(name)) !== null)
    return off
  }

  async own(name: string): Promise<void> {
    await this.#bus.requestName(name, this.#library.NameFlag.DO_NOT_QUEUE)
  }

  disown(name: string): void {
    this.#bus.releaseName(name).catch(() => undefined)
  }

  /** Puts an object on the bus until the answered function is called. */
  serve(path: string, name: string, { properties, methods }: ServedObject): Off {
    const { Interface } = this.#library.interface
    class Served extends Interface {}
    for (const [member, { read }] of Object.entries(properties))
      Object.defineProperty(Served.prototype, member, { get: read })
    for (const [member, { run }] of Object.entries(methods))
      Object.defineProperty(Served.prototype, member, { value: run })
    Served.configureMembers({
      properties: mapValues(properties, ({ type }) => ({ signature: type, access: 'read' as const })),
      methods: mapValues(methods, ({ takes = '', gives = '' }) => ({
        inSignature: takes,
        outSignature: gives,
      })),
    })
    const served = new Served(name)
    this.#bus.export(path, served)
    return () => this.#bus.unexport(path, served)
  }

  /** Sends a signal of a served object. */
  emit(path: string, name: string, member: string, types = '', args: readonly unknown[] = []): void {
    const signal = this.#library.Message.newSignal(path, name, member, types, [...args])
    try {
      this.#bus.send(signal)
    } catch {
      // The bus has gone, and with it everybody who could hear.
    }
  }

  end(): void {
    this.#bus.disconnect()
  }
}

/** The value that a D-Bus variant carries. */
export function insideVariant(variant: unknown): unknown {
  return typeof variant === 'object' && variant && 'value' in variant ? variant.value : undefined
}

function mapValues<A, B>(record: Readonly<Record<string, A>>, map: (value: A) => B): Record<string, B> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, map(value)]))
}
