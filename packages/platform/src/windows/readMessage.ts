import { createCodec } from './codec.ts'
import type { FromPage, PageState } from './pageScript.ts'

const { decode } = createCodec()

/** What a page says; nothing when it makes no sense, because a page that has gone wrong can send any text. */
export function readMessage(text: string): FromPage | undefined {
  const [kind, first, second, third] = listIn(text)
  switch (kind) {
    case 'greeting':
    case 'painted':
    case 'typing':
      return [kind]
    case 'request':
      if (typeof first !== 'number' || typeof second !== 'string' || !Array.isArray(third)) return undefined
      return [kind, first, second, third]
    case 'send':
      return typeof first === 'string' && Array.isArray(second) ? [kind, first, second] : undefined
    case 'key':
      return typeof first === 'string' ? [kind, first] : undefined
    case 'state':
      return isState(first) ? [kind, first] : undefined
    default:
      return undefined
  }
}

function listIn(text: string): readonly unknown[] {
  try {
    const value = decode(text)
    return Array.isArray(value) ? value : []
  } catch {
    return []
  }
}

function isState(value: unknown): value is PageState {
  if (typeof value !== 'object' || value === null) return false
  const { focused, visible, dark, ratio }: { readonly [Member in keyof PageState]?: unknown } = value
  return [focused, visible, dark].every(each => typeof each === 'boolean') && typeof ratio === 'number'
}
