import {
  AUTOMATION_SETTING,
  createDefaultOperatorAgent,
  DamagedDatabase,
  DEFAULT_AGENT_ID,
  finishRescue,
  hasDamage,
  type Rescue,
  rescueDatabase,
  SqliteStore,
} from '@velmora/core'
import { type Logger, messageOf } from '@velmora/ground'
import { DESKTOP_SETTING } from '../settings/settings.ts'

/** Opens the database. Where a part of it is damaged, it goes on with the rest, and the user is told. */
export async function openStore(file: string, log: Logger): Promise<SqliteStore> {
  try {
    finishRescue(file)
    if (!hasDamage(file)) {
      try {
        return await openWhole(file)
      } catch (error) {
        if (!(error instanceof DamagedDatabase)) throw error
      }
    }
    const { keptAs, hasLost }: Rescue = rescueDatabase(file)
    log.warn(
      `the database was damaged and is kept as ${keptAs}; ${hasLost ? 'not all' : 'all'} could be read`,
    )
    const store = await openWhole(file)
    store.setSetting(DESKTOP_SETTING.damagedDatabase, { file: keptAs, hasLost })
    // A limit, a rule or what a task has done already may be among what is gone.
    if (hasLost) store.setSetting(AUTOMATION_SETTING, false)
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
    store.check()
    if (!store.getAgent(DEFAULT_AGENT_ID))
      store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
    return store
  } catch (error) {
    store.close()
    throw error
  }
}
