import { maskedAddress } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'

/**
 * What is passed on to a service, as its receiver will read it: each member begins a line, short ones first. A text of
 * several lines stands below its name and is indented, so that none of them looks like a member of its own.
 */
export function readableInput(input: unknown): string {
  const lines = linesOf('', input)
  const isShort = (line: string) => !line.includes('\n')
  return [...lines.filter(isShort), ...lines.filter(line => !isShort(line))].join('\n')
}

function linesOf(name: string, value: unknown): readonly string[] {
  const members = membersOf(value)
  if (members.length === 0) return [lineOf(name, value)]
  return members.flatMap(([key, each]) => linesOf(name ? `${name}.${key}` : key, each))
}

/** Of a list, only its records are told apart: names and addresses stand in one line. */
function membersOf(value: unknown): readonly (readonly [string, unknown])[] {
  if (isRecord(value)) return Object.entries(value)
  if (!Array.isArray(value) || !value.some(each => typeof each === 'object' && each !== null)) return []
  return value.map((each, index) => [String(index + 1), each] as const)
}

function lineOf(name: string, value: unknown): string {
  const text = Array.isArray(value) ? value.map(textOf).join(', ') : textOf(value)
  const start = name && `${name}:${/[\r\n]/.test(text) ? '\n' : ' '}`
  return (start + text).replace(/\r\n?|\n/g, '\n  ')
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? maskedAddress(value) : JSON.stringify(value)
}
