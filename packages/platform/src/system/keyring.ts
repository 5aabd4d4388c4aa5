import { randomBytes } from 'node:crypto'
import { inTime } from '@velmora/ground'
import { type Bus, type BusConnection, type BusObject, insideVariant } from './bus.ts'
import type { KeyPlace } from './vault.ts'

const KEY_BYTES = 32
const LABEL = 'Velmora master key'
const ATTRIBUTES = { application: 'velmora', purpose: 'master-key' }

/** How long the user may take to answer the keyring's own question for its password. */
const PROMPT_TIMEOUT_MS = 60_000
const LOCKED = 'the keyring stayed locked. Unlock it, then try again'

const SERVICE: BusObject = {
  name: 'org.freedesktop.secrets',
  path: '/org/freedesktop/secrets',
  interface: 'org.freedesktop.Secret.Service',
}
const COLLECTION = 'org.freedesktop.Secret.Collection'
const ITEM = 'org.freedesktop.Secret.Item'
const PROMPT = 'org.freedesktop.Secret.Prompt'
/** The path that stands for no object. */
const NOTHING = '/'

/** The keyring of a Linux desktop. */
export function keyringOf(bus: Bus): KeyPlace {
  return {
    reachable: async () => (await bus.connect()) !== null,
    hasKey: async () => (await findMasterKeys(bus)).some(found => found.length > 0),
    isOpen: async () => (await findMasterKeys(bus))[0].length > 0,
    readKeys: () => readMasterKeys(bus),
  }
}

/**
 * Velmora's master keys from the desktop's keyring, the current one first; the first call makes one. Two
 * programs that start together can each make a key, so there may be several, and all of them stay valid.
 */
async function readMasterKeys(bus: Bus): Promise<readonly Buffer[]> {
  const connection = await bus.connect()
  if (!connection) throw new Error('there is no message bus')
  const noOptions = connection.variant('s', '')
  const [, session] = await connection.call(SERVICE, 'OpenSession', 'sv', ['plain', noOptions])
  const collection = await openDefaultCollection(connection)
  const found = await keysIn(connection, session, collection)
  if (found.length > 0) return found
  await addKey(connection, session, collection)
  return keysIn(connection, session, collection)
}

/** Those that can be read now, and those that the locked keyring keeps. */
async function findMasterKeys(
  bus: Bus,
): Promise<readonly [unlocked: readonly unknown[], locked: readonly unknown[]]> {
  const connection = await bus.connect()
  if (!connection) return [[], []]
  const [unlocked, locked] = await connection.call(SERVICE, 'SearchItems', 'a{ss}', [ATTRIBUTES])
  return [Array.isArray(unlocked) ? unlocked : [], Array.isArray(locked) ? locked : []]
}

async function openDefaultCollection(connection: BusConnection): Promise<unknown> {
  const [known] = await connection.call(SERVICE, 'ReadAlias', 's', ['default'])
  if (known !== NOTHING) {
    const [, prompt] = await connection.call(SERVICE, 'Unlock', 'ao', [[known]])
    await answerOf(connection, prompt)
    return known
  }
  const properties = { [`${COLLECTION}.Label`]: connection.variant('s', 'Login') }
  const [made, prompt] = await connection.call(SERVICE, 'CreateCollection', 'a{sv}s', [properties, 'default'])
  return made === NOTHING ? answerOf(connection, prompt) : made
}

async function keysIn(
  connection: BusConnection,
  session: unknown,
  collection: unknown,
): Promise<readonly Buffer[]> {
  const [paths] = await connection.call(at(collection, COLLECTION), 'SearchItems', 'a{ss}', [ATTRIBUTES])
  if (!Array.isArray(paths)) return []
  const items = await Promise.all(
    paths.map(async path => {
      const [secret] = await connection.call(at(path, ITEM), 'GetSecret', 'o', [session])
      const key: unknown = Array.isArray(secret) ? secret[2] : null
      const created = Number(await connection.property(at(path, ITEM), 'Created'))
      return { created, key: Buffer.isBuffer(key) ? key : Buffer.alloc(0) }
    }),
  )
  return items
    .filter(({ key }) => key.length === KEY_BYTES)
    .sort((a, b) => a.created - b.created || a.key.compare(b.key))
    .map(({ key }) => key)
}

async function addKey(connection: BusConnection, session: unknown, collection: unknown): Promise<void> {
  const properties = {
    [`${ITEM}.Label`]: connection.variant('s', LABEL),
    [`${ITEM}.Attributes`]: connection.variant('a{ss}', ATTRIBUTES),
  }
  const secret = [session, Buffer.alloc(0), randomBytes(KEY_BYTES), 'application/octet-stream']
  const replace = false
  const [, prompt] = await connection.call(at(collection, COLLECTION), 'CreateItem', 'a{sv}(oayays)b', [
    properties,
    secret,
    replace,
  ])
  await answerOf(connection, prompt)
}

/** Lets the keyring ask the user, where it has to. Answers what it did then, and fails when the user refused. */
async function answerOf(connection: BusConnection, prompt: unknown): Promise<unknown> {
  if (prompt === NOTHING) return null
  let finish = (_outcome: readonly unknown[]): void => undefined
  const completed = new Promise<readonly unknown[]>(resolve => {
    finish = resolve
  })
  const off = await connection.listen(at(prompt, PROMPT), 'Completed', (...outcome) => finish(outcome))
  try {
    await connection.call(at(prompt, PROMPT), 'Prompt', 's', [''])
    const [dismissed, result] = await inTime(completed, PROMPT_TIMEOUT_MS, LOCKED)
    if (dismissed) throw new Error(LOCKED)
    return insideVariant(result)
  } finally {
    off()
  }
}

function at(path: unknown, name: string): BusObject {
  if (typeof path !== 'string') throw new Error('the keyring gave an answer that makes no sense')
  return { ...SERVICE, path, interface: name }
}
