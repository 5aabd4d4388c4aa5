import { isRecord } from '@velmora/core/types'
import type { ToolCallView } from '../../../src/shared/bridge/index.ts'
import { Picture } from '../../kit/index.ts'

/** What the agent saw. Nothing for steps that took no picture. */
export function Screenshot({ call }: { readonly call: ToolCallView }) {
  const name = fileName(call)
  if (!name) return null
  // The application serves them beside the page; one that was deleted since shows nothing.
  const source = `/screenshots/${encodeURIComponent(name)}`
  const description = call.action?.summary ?? 'What the agent saw'
  return <Picture source={source} what="screenshot" description={description} />
}

function fileName({ tool, state, resultData }: ToolCallView): string | undefined {
  if (tool !== 'browser_take_screenshot' || state !== 'succeeded' || !isRecord(resultData)) return undefined
  return typeof resultData.file === 'string' ? resultData.file.split(/[/\\]/).at(-1) : undefined
}
