import { EarlierFiles, type KeptForStep } from '@velmora/core'
import { messageOf } from '@velmora/ground'
import { entityId, str } from '@velmora/ground/validate'
import type { EarlierFileView, FileMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from '../bridge/registerIpc.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

const DAY_MS = 24 * 3_600_000

/** What agents replaced or deleted, for the user to put back, until it has been kept for a month. */
export function earlierFilesPart({ paths, log }: Pick<Core, 'paths' | 'log'>): ServicePart {
  const earlier = new EarlierFiles(paths.earlierFiles)
  const expire = () =>
    earlier
      .expire()
      .catch(error => log.warn(`earlier files: what is due could not be deleted: ${messageOf(error)}`))
  let timer: NodeJS.Timeout | undefined
  return {
    name: 'earlier files',
    bridge: (): Handlers<FileMethods> => ({
      earlierFile: async toolCallId => {
        const found = await earlier.ofStep(entityId(toolCallId, 'Step id'))
        return found ? viewOf(found) : null
      },
      putBack: async (toolCallId, agreed) => {
        const version = agreed === null ? undefined : str(agreed, 'The version', { max: 64 })
        const done = await earlier.putBack(entityId(toolCallId, 'Step id'), version)
        return 'version' in done ? done : viewOf(done)
      },
    }),
    start() {
      timer = setInterval(expire, DAY_MS).unref()
      void expire()
    },
    stop: () => clearInterval(timer),
  }
}

function viewOf({ until, ...kept }: KeptForStep): EarlierFileView {
  return { ...kept, until: until.toISOString() }
}
