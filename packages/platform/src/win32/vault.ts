import type { Vault } from '../platform.ts'
import { koffi, lazy } from './native.ts'

/** Bytes in memory that Windows owns, or that it reads. */
interface Blob {
  readonly size: number
  readonly data: Uint8Array | bigint | null
}

/** Windows may ask the user nothing while Velmora waits. */
const WITHOUT_QUESTIONS = 1

/** Texts that only this user of this computer can read, sealed with the keys that Windows keeps for the account. */
export const vault: Vault = {
  async available() {
    try {
      return unprotect(protect(Buffer.from('test'))).toString() === 'test'
    } catch {
      return false
    }
  },
  isOpen: () => vault.available(),
  async seal(text) {
    return protect(Buffer.from(text, 'utf8'))
  },
  async open(data) {
    return { text: unprotect(data).toString('utf8'), sealAgain: false }
  },
}

function protect(data: Uint8Array): Buffer {
  const sealed: Partial<Blob> = {}
  const { protectData } = functions()
  if (protectData({ size: data.length, data }, 'Velmora', null, null, null, WITHOUT_QUESTIONS, sealed))
    return take(sealed)
  throw new Error('Windows could not protect the text. Sign out of Windows and in again, then try once more.')
}

function unprotect(data: Uint8Array): Buffer {
  const opened: Partial<Blob> = {}
  const { unprotectData } = functions()
  if (unprotectData({ size: data.length, data }, null, null, null, null, WITHOUT_QUESTIONS, opened))
    return take(opened)
  throw new Error('The text was protected for another user or on another computer. Enter it again.')
}

/** Copies what Windows made, and wipes and frees its own copy. */
function take({ size = 0, data = null }: Partial<Blob>): Buffer {
  if (data === null) return Buffer.alloc(0)
  const theirs = Buffer.from(koffi().view(data, size))
  const ours = Buffer.from(theirs)
  theirs.fill(0)
  functions().free(data)
  return ours
}

type Transform = (
  from: Blob,
  description: string | null,
  entropy: null,
  reserved: null,
  prompt: null,
  flags: number,
  to: Partial<Blob>,
) => boolean

const functions = lazy(koffi => {
  koffi.struct('DATA_BLOB', { size: 'uint32', data: 'void *' })
  const crypt32 = koffi.load('crypt32.dll')
  const protectData: Transform = crypt32.func(
    'bool __stdcall CryptProtectData(DATA_BLOB *from, str16 description, void *entropy, void *reserved, void *prompt, uint32 flags, _Out_ DATA_BLOB *to)',
  )
  const unprotectData: Transform = crypt32.func(
    'bool __stdcall CryptUnprotectData(DATA_BLOB *from, void *description, void *entropy, void *reserved, void *prompt, uint32 flags, _Out_ DATA_BLOB *to)',
  )
  const free: (data: unknown) => unknown = koffi
    .load('kernel32.dll')
    .func('void * __stdcall LocalFree(void *data)')
  return { protectData, unprotectData, free }
})
