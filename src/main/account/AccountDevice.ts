import type { SqliteStore } from '@velmora/core'
import { isRecord, type JsonRecord, type Logger, recordsIn, textIn } from '@velmora/ground'
import {
  CERT_RENEW_BEFORE_MS,
  type DeviceCertificate,
  type EnrollProof,
  type IssuingKey,
  isPeerId,
  type RevocationBody,
  type RevocationStatement,
  signEnrollProof,
  verifyRevocation,
} from '@velmora/protocol'
import type { HostIdentity } from '@velmora/remote-host'
import { type AccountApi, AccountProblem, type Answer } from './AccountApi.ts'
import { computerName } from './computerName.ts'

/** This computer as one of the account's devices. */
export interface HostRecord {
  readonly accountId: string
  /** By which the account service knows this computer; the relay and other devices use the host id. */
  readonly apiDeviceId: string
  readonly cert: DeviceCertificate
  readonly caKeys: readonly IssuingKey[]
  readonly relayUrl: string
}

interface Collaborators {
  readonly api: AccountApi
  readonly store: Pick<SqliteStore, 'getSetting' | 'setSetting'>
  readonly log: Logger
  readonly hostIdentity: () => Promise<HostIdentity>
  /** Drops the device that a statement names; the whole statement also goes to the relay. */
  readonly applyRevocation: (statement: RevocationStatement) => Promise<unknown>
  readonly changed: () => void
}

const HOST = 'account.host'
const REVOCATIONS = 'account.revocations'
const REVOCATIONS_SINCE = 'account.revocationsSince'
const REVOCATION_MEMORY_MS = 3 * 24 * 3_600_000

/** Keeps this computer among the account's devices, and hears which of the others were removed. */
export class AccountDevice {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  record(): HostRecord | undefined {
    const stored = this.#with.store.getSetting(HOST)
    return isHostRecord(stored) ? stored : undefined
  }

  forget(): void {
    this.#with.store.setSetting(HOST, null)
  }

  /** Joins the account, or renews the certificate before it runs out. `isCurrent` ends it once the user signed out. */
  async ensureEnrolled(accountId: string, isCurrent: () => boolean): Promise<void> {
    const { api, store, log } = this.#with
    const identity = await this.#with.hostIdentity()
    const { hostId, publicKeyRaw: publicKey, signingKey } = identity
    const prove = async (purpose: EnrollProof['purpose'], deviceId?: string) => {
      const { nonce } = await api.call('/api/devices/challenge', { purpose, ...(deviceId && { deviceId }) })
      if (typeof nonce !== 'string') throw new Error('The account service sent no challenge.')
      const proof = { purpose, nonce, accountId, deviceId: hostId, publicKey, kind: 'host' } as const
      return { nonce, proof: await signEnrollProof(signingKey.privateKey, proof) }
    }

    const known = this.record()
    const isOurs =
      known?.accountId === accountId &&
      known.cert.body.publicKey === publicKey &&
      known.cert.body.deviceId === hostId
    if (known && isOurs) {
      if (known.cert.body.expiresAt - Date.now() > CERT_RENEW_BEFORE_MS) return
      const { apiDeviceId } = known
      try {
        const proof = await prove('renew', apiDeviceId)
        const answer = await api.call(`/api/devices/${encodeURIComponent(apiDeviceId)}/renew`, proof)
        if (isCurrent()) this.#keep({ ...known, ...certificateIn(answer) })
        return
      } catch (error) {
        // The service has forgotten this computer: it joins anew.
        if (!(error instanceof AccountProblem) || ![404, 410].includes(error.status)) throw error
      }
    }
    const answer = await api.call('/api/devices/enroll', {
      ...(await prove('enroll')),
      publicKey,
      kind: 'host',
      relayId: hostId,
      name: computerName() || 'Computer',
      platform: process.platform === 'win32' ? 'Windows' : process.platform,
    })
    if (!isCurrent()) return
    const device = isRecord(answer.device) ? answer.device : {}
    const apiDeviceId = textIn(device, 'id')
    if (!apiDeviceId) throw new Error('The account service did not say which device this computer is.')
    const record = { accountId, apiDeviceId, ...certificateIn(answer), relayUrl: textIn(answer, 'relayUrl') }
    // How far this computer had read another account's removals says nothing about this one's.
    store.setSetting(REVOCATIONS_SINCE, null)
    this.#keep(record)
    log.info('this computer joined the account’s devices')
  }

  /** Hears of removed devices since the last time. A failure leaves them for the next. */
  async pollRevocations(): Promise<void> {
    const { api, store, applyRevocation, changed } = this.#with
    const own = this.record()
    if (!own) return
    const since = store.getSetting(REVOCATIONS_SINCE) ?? 0
    const path = `/api/devices/revocations?since=${encodeURIComponent(String(since))}`
    const answer = await api.call(path)
    for (const statement of recordsIn(answer, 'revocations')) {
      const body = await verifyRevocation(statement, own.caKeys)
      if (!body || body.accountId !== own.accountId) continue
      this.noteRevocation(body)
      const { deviceId, issuedAt } = own.cert.body
      if (body.deviceId === deviceId && body.kind === 'host' && body.revokedAt >= issuedAt) {
        this.forget()
        changed()
      } else await applyRevocation({ body, sig: textIn(statement, 'sig') })
    }
    const { next } = answer
    if (this.record()?.accountId !== own.accountId) return
    if (typeof next === 'number' || typeof next === 'string') store.setSetting(REVOCATIONS_SINCE, next)
  }

  isRevoked(accountId: string, deviceId: string, issuedAt: number): boolean {
    return this.#revocations().some(
      known => known.accountId === accountId && known.deviceId === deviceId && known.revokedAt >= issuedAt,
    )
  }

  /** Certificates live for a day, so a removal need not be remembered for long. */
  noteRevocation({ accountId, deviceId, revokedAt }: RevocationBody): void {
    const isSame = (known: NotedRevocation) => known.accountId === accountId && known.deviceId === deviceId
    const known = this.#revocations()
    // An older statement, still validly signed, must not make later certificates count again.
    const latest = Math.max(revokedAt, ...known.filter(isSame).map(each => each.revokedAt))
    const others = known.filter(each => !isSame(each) && Date.now() - each.revokedAt < REVOCATION_MEMORY_MS)
    const noted = [...others, { accountId, deviceId, revokedAt: latest }]
    this.#with.store.setSetting(
      REVOCATIONS,
      noted.map(each => ({ ...each })),
    )
  }

  #revocations(): readonly NotedRevocation[] {
    const stored = this.#with.store.getSetting(REVOCATIONS)
    return Array.isArray(stored) ? stored.filter(isNoted) : []
  }

  #keep({ cert, caKeys, ...others }: HostRecord): void {
    const stored: JsonRecord = {
      ...others,
      cert: { body: { ...cert.body }, sig: cert.sig },
      caKeys: caKeys.map(key => ({ ...key })),
    }
    this.#with.store.setSetting(HOST, stored)
    this.#with.changed()
  }
}

type NotedRevocation = Pick<RevocationBody, 'accountId' | 'deviceId' | 'revokedAt'>

function isNoted(value: unknown): value is NotedRevocation {
  return isRecord(value) && isPeerId(value.deviceId) && typeof value.revokedAt === 'number'
}

function certificateIn(answer: Answer): Pick<HostRecord, 'cert' | 'caKeys'> {
  const { cert, caKeys } = answer
  if (isCertificate(cert) && Array.isArray(caKeys)) return { cert, caKeys: caKeys.filter(isIssuingKey) }
  throw new Error('The account service sent no certificate for this computer.')
}

function isHostRecord(value: unknown): value is HostRecord {
  return (
    isRecord(value) &&
    typeof value.accountId === 'string' &&
    typeof value.apiDeviceId === 'string' &&
    typeof value.relayUrl === 'string' &&
    isCertificate(value.cert) &&
    Array.isArray(value.caKeys)
  )
}

/** Whether it holds, whoever is shown it checks; here only its form counts. */
function isCertificate(value: unknown): value is DeviceCertificate {
  if (!isRecord(value) || typeof value.sig !== 'string' || !isRecord(value.body)) return false
  const { deviceId, publicKey, issuedAt, expiresAt } = value.body
  return (
    isPeerId(deviceId) &&
    typeof publicKey === 'string' &&
    typeof issuedAt === 'number' &&
    typeof expiresAt === 'number'
  )
}

function isIssuingKey(value: unknown): value is IssuingKey {
  return isRecord(value) && typeof value.kid === 'string' && typeof value.publicKey === 'string'
}
