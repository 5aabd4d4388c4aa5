import { lookup } from 'node:dns'
import type { LookupFunction } from 'node:net'
import { fetchWith } from '@velmora/ground'
import { isLocalAddress, LOCAL_REFUSAL } from './address.ts'

/** As much of `fetch` as reading pages needs. */
export type WebFetch = (
  url: string,
  init: {
    readonly method: string
    readonly headers: Record<string, string>
    readonly body?: string
    readonly redirect: 'manual'
    readonly signal: AbortSignal
  },
) => Promise<WebAnswer>

export interface WebAnswer {
  readonly status: number
  readonly headers: { get(name: string): string | null }
  readonly body: WebBody | null
}

interface WebBody {
  getReader(): { read(): Promise<{ readonly value?: Uint8Array | undefined }>; cancel(): Promise<void> }
  cancel(): Promise<void>
}

const lookUpPublic: LookupFunction = (host, options, answer) => {
  lookup(host, { ...options, all: true }, (error, addresses) => {
    const [first] = addresses ?? []
    if (error || !first) return answer(error ?? new Error(`${host} could not be found.`), [])
    if (addresses.some(({ address }) => isLocalAddress(address))) return answer(new Error(LOCAL_REFUSAL), [])
    if (options.all) answer(null, addresses)
    else answer(null, first.address, first.family)
  })
}

/**
 * Connects to hosts with public addresses only. A host can answer with a public address when it's checked and with a
 * private one when the connection is made, so the address that is really used is judged too. A proxy connects by itself.
 */
export const publicFetch: WebFetch = fetchWith({ connect: { lookup: lookUpPublic } }, { goesOut: true })
