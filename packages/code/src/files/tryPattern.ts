import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { within } from '@velmora/ground'
import { slowPattern } from './withTimeLimit.ts'

export interface PatternTrial {
  readonly pattern: string
  readonly caseSensitive: boolean
  readonly text: string
}

/** What an editor's search does with a regular expression. */
const LOOK = `
const { pattern, caseSensitive, text } = require('node:worker_threads').workerData
for (const _ of text.matchAll(new RegExp(pattern, caseSensitive ? 'gmu' : 'gmiu')));
`
const LIMIT_MS = 1_000

/** Fails when a regular expression takes too long in a text: whoever can't interrupt a search finds out here first. */
export async function tryPattern(trial: PatternTrial): Promise<null> {
  const worker = new Worker(LOOK, { eval: true, workerData: trial })
  const ended = once(worker, 'exit')
  if ((await within(ended, LIMIT_MS)) !== 'timeout') return null
  await worker.terminate()
  throw slowPattern()
}
