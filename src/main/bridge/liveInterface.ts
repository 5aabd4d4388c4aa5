import type { LiveUi } from '@velmora/updates'
import type { LiveInterfaceMethods } from '../../shared/bridge/index.ts'
import type { MainWindow } from '../app/MainWindow.ts'
import type { Handlers } from './registerIpc.ts'

export function liveInterfaceMethods(
  liveUi: LiveUi,
  window: Pick<MainWindow, 'reload'>,
): Handlers<LiveInterfaceMethods> {
  return {
    getUiStatus: () => liveUi.status(),
    uiReady: () => liveUi.ready(),
    reloadUi() {
      liveUi.activatePending()
      window.reload()
    },
  }
}
