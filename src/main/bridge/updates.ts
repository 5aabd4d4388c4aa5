import { oneOf } from '@velmora/ground/validate'
import type { UpdatesService } from '@velmora/updates'
import type { UpdateMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'

export function updateMethods(updates: UpdatesService): Handlers<UpdateMethods> {
  return {
    getUpdateStatus: () => updates.status(),
    checkForUpdates: () => updates.check(),
    downloadUpdate: target => updates.download(oneOf(target, 'The version', ['offered', 'rollback'])),
    cancelUpdateDownload: () => updates.cancel(),
    installUpdate: () => updates.install(),
    setUpdateChannel: channel => updates.setChannel(oneOf(channel, 'The update channel', ['stable', 'beta'])),
    dismissUpdateNotice: () => updates.dismissNotice(),
  }
}
