import { type InlineEditInput, isBeforeCode } from '../../../src/shared/bridge/index.ts'

type Place = Pick<InlineEditInput, 'before' | 'selection' | 'after'>

/**
 * Gives a model's code the indentation of its place. A selection that begins behind the line's indentation has it
 * already, and models write it again; on a blank line, or above one of code, they may leave it out.
 */
export function fitIndentation(code: string, place: Place): string {
  const { before, selection, after } = place
  const indent = before.slice(before.lastIndexOf('\n') + 1)
  // What ends in a blank begins the line of code itself.
  if (isBeforeCode(place) && !/[ \t]$/.test(code)) {
    const lines = code.replace(/^\n+|\n$/g, '')
    const own = /^[ \t]*/.exec(lines)?.[0] ?? ''
    const fitted = own === indent ? lines : indented(lines.replace(new RegExp(`^${own}`, 'gm'), ''), indent)
    return `${fitted}\n${indent}`.slice(indent.length)
  }
  if (indent !== '') return indent.trim() === '' && code.startsWith(indent) ? code.slice(indent.length) : code
  if (!/^[ \t]+$/.test(selection)) return code
  const next = after.split('\n').find(line => line.trim() !== '')
  // Code at the line's beginning would end the block around the blank line, unless that ends there anyway.
  return next?.startsWith(selection) ? indented(code, selection) : code
}

/** With the indentation before each line, or before the first one where only that lacks it. */
function indented(code: string, indent: string): string {
  if (!/^\S/.test(code)) return code
  const [first = '', ...others] = code.split('\n')
  const isOnlyFirst = !OPENS_BLOCK.test(first) && others.some(line => line.startsWith(indent))
  return isOnlyFirst ? indent + code : code.replace(/^(?=.*\S)/gm, indent)
}

const OPENS_BLOCK = /[:{([,]\s*$/
