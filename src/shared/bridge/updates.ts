import type { Channel, UpdateStatus, UpdateTarget } from '@velmora/updates/types'

export type { BuildView, Channel, UpdateState, UpdateStatus, UpdateTarget } from '@velmora/updates/types'

/** New versions of Velmora. Each request answers with the new status; `updates.status` tells the rest. */
export interface UpdateMethods {
  getUpdateStatus(): Promise<UpdateStatus>
  checkForUpdates(): Promise<UpdateStatus>
  /** Answers when the download has begun. */
  downloadUpdate(target: UpdateTarget): Promise<UpdateStatus>
  cancelUpdateDownload(): Promise<UpdateStatus>
  /** Ends Velmora once the installer runs. */
  installUpdate(): Promise<UpdateStatus>
  setUpdateChannel(channel: Channel): Promise<UpdateStatus>
  dismissUpdateNotice(): Promise<UpdateStatus>
}
