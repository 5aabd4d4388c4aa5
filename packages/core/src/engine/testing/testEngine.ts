import { onTestFinished } from 'vitest'
import { type EngineOptions, openEngine } from './openEngine.ts'

/** An engine that ends with its test. */
export async function testEngine(options: EngineOptions) {
  const { close, ...opened } = await openEngine(options)
  onTestFinished(close)
  return opened
}
