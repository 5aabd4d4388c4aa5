import { InvalidInput, oneOf } from '@velmora/ground/validate'
import type { UpdatesService } from '@velmora/updates'
import type { UpdateMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'

const UNSAVED =
  'What you have typed could not be kept. Check that the disk has room, or save it, then restart Velmora.'

/** `mayEnd` says whether the page could end now without losing anything. */
export function updateMethods(
  updates: UpdatesService,
  mayEnd: () => Promise<boolean>,
): Handlers<UpdateMethods> {
  return {
    getUpdateStatus: () => updates.status(),
    checkForUpdates: () => updates.check(),
    downloadUpdate: target => updates.download(oneOf(target, 'The version', ['offered', 'rollback'])),
    cancelUpdateDownload: () => updates.cancel(),
    async installUpdate() {
      if (!(await mayEnd())) throw new InvalidInput(UNSAVED)
      return updates.install()
    },
    setUpdateChannel: channel => updates.setChannel(oneOf(channel, 'The update channel', ['stable', 'beta'])),
    dismissUpdateNotice: () => updates.dismissNotice(),
  }
}
