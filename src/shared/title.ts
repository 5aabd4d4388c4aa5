import { EARLIER_HEADER } from '@velmora/core/types'

/**
 * A marker that selects behaviour of the scripted test model inside a task's text, with the blanks in front. They are
 * looked at from their first one only, or a long run of them would be read again and again.
 */
const TEST_MARKER = /(?<!\s)\s*\[test-(?:steps:\d{1,3}:\d{1,6}|script:[\w-]+={0,2})\]/
const UNFINISHED_TEST_MARKER = /(?<!\s)\s*\[test-(?:steps|script)[^[\]]*$/

/** A task's title or request as people see it: without the earlier conversation and without test markers. */
export function cleanTitle(text: string): string {
  const cleaned = withoutEarlierConversation(text)
    .replace(new RegExp(TEST_MARKER, 'g'), '')
    .replace(UNFINISHED_TEST_MARKER, '')
    .trim()
  return cleaned || text.trim()
}

export function hasTestMarker(text: string): boolean {
  return TEST_MARKER.test(text) || UNFINISHED_TEST_MARKER.test(text)
}

/** Stored titles are cut to a fixed length, so the header can also stand at the end without its last letters. */
function withoutEarlierConversation(text: string): string {
  const header = text.indexOf(EARLIER_HEADER)
  // Within quotation marks, the user speaks of it.
  if (header >= 0 && text.charAt(header - 1).trim() === '') return text.slice(0, header)
  const request = text.slice(0, Math.max(0, text.lastIndexOf('[')))
  return request.endsWith(' ') && EARLIER_HEADER.startsWith(text.slice(request.length)) ? request : text
}
