import { textIn } from '@velmora/ground'
import { isRecord, type Json } from '@velmora/ground/json'
import type { TranscriptMessage } from './contract.ts'

/**
 * How many messages with pictures one request holds. Each has two at most, and of more than 20 pictures Anthropic takes
 * only small ones.
 */
const MOST = 10
/** Anthropic refuses a request of more than 32 MB. */
const MOST_CHARS = 20_000_000
/** How many of them stay when one of these limits is passed. */
const STAY = 4

/**
 * The position of the first message whose pictures are still sent. Every picture is sent and paid for again at each
 * step, so the older ones make room, several at a time: in between, the beginning of the conversation stays the same,
 * and the service finds it in its cache.
 */
export function firstWithPictures(messages: readonly TranscriptMessage[]): number {
  let shown: { readonly at: number; readonly chars: number }[] = []
  messages.forEach(({ content }, at) => {
    const chars = charsOfPictures(content)
    if (chars === 0) return
    shown.push({ at, chars })
    if (shown.length <= MOST && sum(shown) <= MOST_CHARS) return
    shown = shown.slice(-STAY)
    while (sum(shown) > MOST_CHARS / 2) shown.shift()
  })
  return shown[0]?.at ?? 0
}

export function holdsPictures(content: Json): content is readonly Json[] {
  return charsOfPictures(content) > 0
}

/** The blocks of a stored message with its pictures as they are sent, or with a line in place of each. */
export function withPictures(content: readonly Json[], areShown: boolean): readonly Json[] {
  return content.map(block => {
    if (!isRecord(block)) return block
    const { type, source = null, shows, content: inner } = block
    if (type === 'image') return areShown ? { type, source } : { type: 'text', text: leftOut(shows) }
    return Array.isArray(inner) ? { ...block, content: withPictures(inner, areShown) } : block
  })
}

function leftOut(shows: Json | undefined): string {
  const what = typeof shows === 'string' ? `: ${shows}` : ''
  return `[A picture stood here${what}. To see it again, take a new one.]`
}

function charsOfPictures(content: unknown): number {
  if (!Array.isArray(content)) return 0
  return sum(
    content.filter(isRecord).map(({ type, source, content: inner }) => {
      const isPicture = type === 'image' && isRecord(source)
      return { chars: isPicture ? textIn(source, 'data').length : charsOfPictures(inner) }
    }),
  )
}

function sum(shown: readonly { readonly chars: number }[]): number {
  return shown.reduce((total, { chars }) => total + chars, 0)
}
