import { messageOf } from '@velmora/ground'
import type { AiService } from '@velmora/models'
import { NodeService } from '@velmora/sharing'
import { AccountManager } from '../account/AccountManager.ts'
import { protectedPreviewHeaders, resolveApiOrigin } from '../account/accountOrigin.ts'
import type { AppContext } from '../app/AppContext.ts'
import { accountMethods } from '../bridge/account.ts'
import { deviceMethods } from '../bridge/devices.ts'
import { nodeMethods } from '../bridge/node.ts'
import { approvalView } from '../bridge/views.ts'
import type { ServicePart } from '../services/ServicePart.ts'
import { DeviceKeys } from './DeviceKeys.ts'
import { deviceEvent, deviceTask } from './deviceViews.ts'
import { RemoteChoices } from './RemoteChoices.ts'
import { RemoteHostManager } from './RemoteHostManager.ts'

/** Signing in takes several steps, and each changes how devices reach this computer. */
const SETTLED_MS = 300

/**
 * The user's account, and their other devices: they reach this computer through a relay, by a pairing code or because
 * the account vouches for them.
 */
export function deviceParts(context: AppContext, ai: AiService) {
  const { services, window, platform, statusChanged } = context
  const { store, secrets, engine, log } = services
  const { dialogs, clipboard, desktop, host } = platform
  const { installed, version } = host
  const keys = new DeviceKeys({ store, secrets })
  const choices = new RemoteChoices({ store, installed, log, accountRelay: () => account.relayUrl() })
  const remote = new RemoteHostManager({
    engine,
    store,
    secrets,
    keys,
    choices,
    views: {
      task: deviceTask,
      approval: approval => approvalView(approval, store),
      event: event => deviceEvent(event, store),
    },
    trust: () => account.trust(),
    ask: question => dialogs.ask(question, window.get()),
    clipboard,
    log,
    changed: () => window.send({ type: 'devices.changed' }),
    accountMissing: () => account.unreachable(),
    reached: () => {
      if (account.unreachable() !== null) void account.refresh()
    },
  })

  const apiOrigin = resolveApiOrigin(installed)
  const apiHeaders = protectedPreviewHeaders(installed)
  let accountRestart: NodeJS.Timeout | undefined
  const account = new AccountManager({
    store,
    secrets,
    log,
    apiOrigin,
    apiHeaders,
    version,
    hostIdentity: () => remote.hostIdentity(),
    applyRevocation: statement => remote.applyRevocation(statement),
    askApproval: prompt => remote.questions.askApproval(prompt),
    signedIn: () => choices.allowAccountRelay(),
    changed: accountChanged,
    openExternal: url => desktop.openAddress(url),
  })

  const node = new NodeService({
    apiOrigin,
    headers: apiHeaders,
    appVersion: version,
    settings: store,
    log,
    ai,
    account: () => account.nodeAccount(),
    signingKey: async () => (await keys.identity()).signingKey.privateKey,
    agreementKey: () => keys.agreement(),
    changed: status => window.send({ type: 'node.status', status }),
  })

  const parts: readonly ServicePart[] = [
    {
      name: 'remote control',
      service: remote,
      bridge: () => deviceMethods(remote),
      // This computer's key may have been locked up at the start.
      attach: () =>
        secrets.subscribe(() => {
          if (secrets.storage.available && remote.status().problem) void remote.start()
        }),
      async start(isClosed) {
        await services.start()
        if (!isClosed()) await remote.start()
      },
      stop: () => remote.stop(),
      tray: () => [{ label: 'Pair a device…', run: pairDevice }],
    },
    {
      name: 'account',
      service: account,
      bridge: () => accountMethods(account),
      // A keyring can open long after the start, and with it the session and the user's own key.
      attach: () =>
        secrets.subscribe(() => {
          window.send({ type: 'account.changed' })
          statusChanged()
          if (account.unreachable() !== null) void account.refresh()
        }),
      async start(isClosed) {
        await services.start()
        if (!isClosed()) await account.start()
      },
      stop() {
        clearTimeout(accountRestart)
        account.stop()
      },
    },
    {
      name: 'sharing',
      service: node,
      bridge: () => nodeMethods(node),
      // It waits for an account and a model, and hears of both.
      start: () => node.evaluate(),
      stop: () => node.stop(),
    },
  ]
  return { account, parts }

  function accountChanged(): void {
    window.send({ type: 'account.changed' })
    statusChanged()
    void node.evaluate()
    clearTimeout(accountRestart)
    accountRestart = setTimeout(() => void remote.accountChanged(), SETTLED_MS).unref()
  }

  function pairDevice(): void {
    window.open({ view: 'settings', section: 'devices' })
    if (remote.enabled)
      remote.pairing.startInBox().catch(error => log.warn(`pairing could not start: ${messageOf(error)}`))
  }
}
