import {
  type CertificateBody,
  type DeviceHello,
  importSigningPublicKeyRaw,
  keyFingerprint,
  type PeerAddress,
  verifyCertificate,
  verifyDeviceHello,
  verifyRevocation,
} from '@velmora/protocol'
import { isRemovedBy } from '../DeviceRegistry.ts'
import { answerHello } from './answerHello.ts'
import { type HostContext, REVOKED } from './HostContext.ts'
import { newcomerOf } from './newcomer.ts'
import type { AccountTrust } from './RemoteApi.ts'

/** Lets in the devices of the user's account: each once by the owner's word, and none that the account removed. */
export class AccountDevices {
  readonly #host: HostContext
  /** The keys of the devices that wait for the owner. */
  readonly #waiting = new Map<string, string>()

  constructor(host: HostContext) {
    this.#host = host
  }

  async hello(from: PeerAddress, hello: DeviceHello): Promise<void> {
    const host = this.#host
    const { deviceId } = hello
    const { account } = host.options
    const accountId = account?.accountId()
    if (!account || !accountId)
      return host.refuse(from, 'no_account', 'this computer is not signed in to a Velmora account')

    const expected = { accountId, kind: 'remote', deviceId } as const
    const checked = await verifyCertificate(hello.cert, account.caKeys(), host.now(), expected)
    if (!checked.ok) return host.refuse(from, 'certificate', checked.reason)
    const { body } = checked
    if (account.isRevoked(body.accountId, body.deviceId, body.issuedAt))
      return host.reply(from, {
        kind: 'revoked',
        reason: 'this device was removed from your Velmora account',
      })
    const key = await importSigningPublicKeyRaw(body.publicKey)
    if (!(await verifyDeviceHello(hello, host.hostId, key, host.now())))
      return host.refuse(from, 'handshake', 'handshake rejected')

    const known = host.registry.get(deviceId)
    if (known?.source === 'account' && known.publicKey === body.publicKey) {
      const reason = host.whyNotLive(known)
      if (reason) return host.reply(from, { kind: 'revoked', reason })
      // The user has changed to another account, on both sides.
      if (known.accountId !== accountId)
        host.registry.update(deviceId, { accountId, certifiedAt: body.issuedAt })
      return answerHello(host, from, hello, body.publicKey)
    }
    if (known?.revoked)
      return host.reply(from, { kind: 'revoked', reason: 'this device was removed on the computer' })
    const keyChanged = known !== undefined && known.publicKey !== body.publicKey
    await this.#askOwner(from, body, account, keyChanged)
  }

  /** Whether the statement holds for this account; what it names has no access from then on. */
  async applyRevocation(statement: unknown): Promise<boolean> {
    const host = this.#host
    const { account } = host.options
    const accountId = account?.accountId()
    if (!account || !accountId) return false
    const body = await verifyRevocation(statement, account.caKeys())
    if (!body || body.accountId !== accountId) return false
    account.noteRevocation(body)
    this.#waiting.delete(body.deviceId)
    const device = host.registry.get(body.deviceId)
    if (isRemovedBy(device, body)) {
      host.registry.update(device.id, { revoked: true, push: null })
      host.drop(device.id, REVOKED)
      host.devicesChanged()
    }
    return true
  }

  async #askOwner(
    from: PeerAddress,
    certificate: CertificateBody,
    account: AccountTrust,
    keyChanged: boolean,
  ): Promise<void> {
    const host = this.#host
    const { hostId, identity } = host
    const { deviceId, publicKey, accountId, issuedAt: certifiedAt } = certificate
    const newcomer = newcomerOf(certificate)
    host.reply(from, { kind: 'approval_required', hostId, hostName: identity.hostName })
    if (this.#waiting.get(deviceId) === publicKey) return
    this.#waiting.set(deviceId, publicKey)
    const fingerprint = await keyFingerprint(publicKey)
    const takeAnswer = () => this.#waiting.get(deviceId) === publicKey && this.#waiting.delete(deviceId)
    account.requestApproval({
      deviceId,
      name: newcomer.name,
      platform: newcomer.platform,
      fingerprint,
      keyChanged,
      approve(permissions) {
        if (!takeAnswer()) return
        host.admit(newcomer, {
          permissions,
          expiresAt: null,
          source: 'account',
          accountId,
          certifiedAt,
        })
        host.tell(deviceId, { kind: 'approved', hostId })
      },
      deny() {
        const reason = 'the owner did not allow this device on the computer'
        if (takeAnswer()) host.tell(deviceId, { kind: 'denied', hostId, reason })
      },
    })
  }
}
