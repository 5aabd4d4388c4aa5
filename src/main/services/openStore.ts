import {
  AUTOMATION_SETTING,
  createDefaultOperatorAgent,
  DamagedDatabase,
  DEFAULT_AGENT_ID,
  finishRescue,
  hasDamage,
  OPEN_TASK_STATES,
  type Rescue,
  rescueDatabase,
  SqliteStore,
} from '@velmora/core'
import { isDiskFault, type Logger, messageOf } from '@velmora/ground'
import { TASK_LIMIT } from '../../shared/bridge/index.ts'
import { listedTasks } from '../bridge/listedTasks.ts'
import { DESKTOP_SETTING } from '../settings/settings.ts'

/** Opens the database. Where a part of it is damaged, it goes on with the rest, and the user is told. */
export async function openStore(file: string, log: Logger): Promise<SqliteStore> {
  try {
    finishRescue(file)
    if (!hasDamage(file)) {
      try {
        return await openWhole(file)
      } catch (error) {
        if (!(error instanceof DamagedDatabase || isDiskFault(error))) throw error
      }
    }
    const { keptAs, lost }: Rescue = rescueDatabase(file)
    log.warn(`the database was damaged and is kept as ${keptAs}; not read: ${lost.join(', ') || 'nothing'}`)
    const store = await openWhole(file)
    store.setSetting(DESKTOP_SETTING.damagedDatabase, { file: keptAs, lost })
    // A limit, a rule or what a task has done already may be among what is gone.
    if (lost.length > 0) store.setSetting(AUTOMATION_SETTING, false)
    return store
  } catch (error) {
    throw new Error(
      `The database ${file} cannot be used: ${messageOf(error)}. Check that you may write to it and to its folder, and that the disk has room. If the file is damaged, move it away: Velmora then begins with a new one.`,
      { cause: error },
    )
  }
}

async function openWhole(file: string): Promise<SqliteStore> {
  const store = await SqliteStore.open(file)
  try {
    readNeeded(store)
    if (!store.getAgent(DEFAULT_AGENT_ID))
      store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
    return store
  } catch (error) {
    store.close()
    throw error
  }
}

/** All that the start and its first page read, so that damage to it is mended before. The second time it is faster. */
function readNeeded(store: SqliteStore): void {
  store.check()
  store.listAgents()
  store.listRules()
  store.listSchedules()
  store.listConnections()
  store.listApprovals({ states: ['pending'] })
  store.listTasks({ states: OPEN_TASK_STATES })
  store.findToolCallsByState(['executing'])
  listedTasks(store, { parentId: null, limit: TASK_LIMIT })
}
