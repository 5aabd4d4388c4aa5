import type { LiveUi } from '@velmora/updates'
import type { LiveInterfaceMethods } from '../../shared/bridge/index.ts'
import type { MainWindow } from '../app/MainWindow.ts'
import type { Handlers } from './registerIpc.ts'

export function liveInterfaceMethods(
  live: LiveUi,
  window: Pick<MainWindow, 'reload'>,
): Handlers<LiveInterfaceMethods> {
  return {
    getUiStatus: () => live.status(),
    uiReady: () => live.ready(),
    reloadUi() {
      live.activatePending()
      window.reload()
    },
  }
}
