import type { Json } from '@velmora/ground/json'

/** A model may write half a character, and the model services refuse a request that holds one. */
export function wholeCharacters(value: Json): Json {
  const text = JSON.stringify(value)
  const whole = wholeJsonText(text)
  return whole === text ? value : JSON.parse(whole)
}

/** The same for JSON text, in which whole characters may be written as two halves. */
export function wholeJsonText(text: string): string {
  return text.replace(ESCAPE, code => (HALF.test(code) ? '\\ufffd' : code))
}

/** Of two backslashes, the second begins nothing. */
const ESCAPE = /\\(?:ud[89ab][\da-f]{2}\\ud[c-f][\da-f]{2}|u[\da-f]{4}|.)/gi
const HALF = /^\\ud[89a-f][\da-f]{2}$/i
