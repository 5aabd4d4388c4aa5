import { textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import type { TranscriptMessage } from './contract.ts'

/** So much is kept of what a model thought before a step about which it said nothing. */
const KEPT_CHARS = 600

const GAP = ' … '

/** The two ends of what a model thought: what it had just read, and what it made of that. */
export function gistOf(thoughts: string, most = KEPT_CHARS): string {
  const text = thoughts.trim()
  if (text.length <= most + GAP.length) return text
  const tail = Math.floor(most / 3)
  return `${text.slice(0, most - tail)}${GAP}${text.slice(-tail)}`.toWellFormed()
}

/** What a thought says that the one before it didn't: most begin with the same sentences about the task. */
export function newsIn(thought: string, before: string): string {
  const known = new Set(sentencesOf(before))
  return [...new Set(sentencesOf(thought))].filter(sentence => !known.has(sentence)).join(' ')
}

function sentencesOf(text: string): readonly string[] {
  return text
    .split(/(?<=[.!?…])\s+|\n+/)
    .map(sentence => sentence.trim())
    .filter(Boolean)
}

/** What stands in a stored message for words that the model didn't say. It is for the model alone. */
export function thoughtIn({ role, content }: TranscriptMessage): string {
  return role === 'assistant' && isRecord(content) ? textIn(content, 'thought') : ''
}
