import { createContext, Script } from 'node:vm'
import { isRecord } from '@velmora/ground/json'
import { InvalidInput } from '@velmora/ground/validate'

const LIMIT_MS = 500

const place = createContext({ work() {} })
const script = new Script('work()')

/**
 * Runs work that uses somebody's regular expression. Some of them never come to an end, and this program has only
 * one thread, on which also the stop shortcut is heard.
 */
export function withTimeLimit(work: () => void): void {
  place.work = work
  try {
    script.runInContext(place, { timeout: LIMIT_MS })
  } catch (error) {
    if (!isRecord(error) || error.code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error
    throw slowPattern()
  } finally {
    place.work = undefined
  }
}

export const slowPattern = () =>
  new InvalidInput('That regular expression takes too long. Make it simpler and search again.')
