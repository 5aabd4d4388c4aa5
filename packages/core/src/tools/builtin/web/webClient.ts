import { lookup } from 'node:dns'
import type { LookupFunction } from 'node:net'
import { fetchWith } from '../../../util/fetchWith.ts'
import { isPrivateAddress, LOCAL_REFUSAL } from './address.ts'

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
  readonly body: ReadableStream<Uint8Array> | null
}

/**
 * Connects to hosts with public addresses only. A host can answer with a public address when it's checked and with a
 * private one when the connection is made, so the address that is really used is judged too.
 */
export const publicFetch: WebFetch = async (url, init) => {
  try {
    return await fetchPublic(url, init)
  } catch (error) {
    throw reasonOf(error)
  }
}

const lookUpPublic: LookupFunction = (host, options, answer) => {
  lookup(host, { ...options, all: true }, (error, addresses) => {
    const [first] = addresses ?? []
    if (error || !first) return answer(error ?? new Error(`${host} could not be found.`), [])
    if (addresses.some(({ address }) => isPrivateAddress(address)))
      return answer(new Error(LOCAL_REFUSAL), [])
    if (options.all) answer(null, addresses)
    else answer(null, first.address, first.family)
  })
}

const fetchPublic = fetchWith({ connect: { lookup: lookUpPublic } })

/** The client only says that it failed; the reason is inside, for a host with many addresses one for each. */
function reasonOf(error: unknown): unknown {
  if (error instanceof AggregateError) return reasonOf(error.errors[0])
  return error instanceof TypeError && error.cause ? reasonOf(error.cause) : error
}
