import { join } from 'node:path'
import { within } from '@velmora/ground'
import { DOWNLOAD_ORIGIN, LiveUi, UpdatesService } from '@velmora/updates'
import { BRIDGE_VERSION } from '../../shared/bridge/index.ts'
import { MAKER_SITE } from '../../shared/makerSite.ts'
import type { AppContext } from '../app/AppContext.ts'
import type { MainWindow } from '../app/MainWindow.ts'
import { liveInterfaceMethods } from '../bridge/liveInterface.ts'
import { updateMethods } from '../bridge/updates.ts'
import { getDevUiOrigin } from '../desktop/protocol.ts'
import type { ServicePart } from '../services/ServicePart.ts'
import { resolveUpdatesDir } from '../start/localFolders.ts'
import { thisInstallation } from './thisInstallation.ts'

/** New versions of Velmora, and of its interface alone. */
export function updateParts({ platform, services, window, smoke, quit }: AppContext): readonly ServicePart[] {
  const { store, log, paths } = services
  const { keys, packaged, ...installation } = thisInstallation(platform.host)
  const updates = new UpdatesService({
    ...installation,
    keys,
    packaged,
    automatic: packaged && !smoke,
    dir: resolveUpdatesDir({
      installed: platform.host.installed,
      isolated: smoke ? paths.userData : undefined,
    }),
    settings: store,
    log,
    origin: DOWNLOAD_ORIGIN,
    site: MAKER_SITE,
    fetch: (url, init) => platform.fetchIn('velmora-updates', url, init),
    quit: () => void quit(),
    changed: status => window.send({ type: 'updates.status', status }),
  })

  const liveUi = new LiveUi({
    bundledDir: paths.rendererDir,
    storeDir: join(paths.userData, 'ui'),
    channelBase: `${DOWNLOAD_ORIGIN}/ui/channels`,
    allowedHosts: [new URL(DOWNLOAD_ORIGIN).host],
    keys,
    channel: () => updates.channel(),
    fetch: (url, signal) =>
      platform.fetchIn('velmora-ui', url, { headers: { 'cache-control': 'no-cache' }, signal }),
    log,
    // A checkout has an interface of its own, and looks for new ones only when VELMORA_LIVE_UI asks for it.
    automatic: !smoke && (packaged || process.env.VELMORA_LIVE_UI === '1'),
    devOrigin: getDevUiOrigin(),
    bridge: BRIDGE_VERSION,
  })
  liveUi.init()
  liveUi.attach({
    changed: status => window.send({ type: 'ui.status', status }),
    reloadWindow: () => window.reload(),
    windowVisible: () => window.get()?.visible() ?? false,
    hasUnsaved: () => hasUnsaved(window),
  })

  return [
    {
      name: 'updates',
      service: updates,
      bridge: () => updateMethods(updates, () => window.mayUnload()),
      start: () => updates.start(),
      stop: () => updates.stop(),
    },
    {
      name: 'live interface',
      service: liveUi,
      bridge: () => liveInterfaceMethods(liveUi, window),
      attach: () =>
        window.subscribe((event, reason) => {
          if (event === 'loading') liveUi.loading()
          if (event === 'gone' && liveUi.failed(`the renderer exited (${reason})`)) window.reload()
        }),
      start: () => liveUi.start(),
      stop: () => liveUi.stop(),
    },
  ]
}

const ANSWER_MS = 2000

/** Whatever in the page would lose something cancels the event; ui/store/unsaved.ts hears it. */
const ASK = "document.dispatchEvent(new Event('velmora-reload', { cancelable: true }))"

/** Also what was only typed. A page that is gone has nothing to lose; one that is slow to answer may have. */
async function hasUnsaved(window: MainWindow): Promise<boolean> {
  const page = window.get()?.page
  if (!page) return false
  const mayReload = page.run(ASK).catch(() => true)
  return (await within(mayReload, ANSWER_MS)) !== true
}
