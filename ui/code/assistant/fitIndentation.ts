interface Place {
  readonly before: string
  /** What the code replaces. */
  readonly selection: string
  readonly after: string
}

/**
 * Gives a model's code the indentation of its place. A selection that begins behind the line's indentation has it
 * already, and models write it again; on a blank line they may leave it out.
 */
export function fitIndentation(code: string, { before, selection, after }: Place): string {
  const indent = before.slice(before.lastIndexOf('\n') + 1)
  if (indent !== '') return indent.trim() === '' && code.startsWith(indent) ? code.slice(indent.length) : code
  if (!/^[ \t]+$/.test(selection) || !/^\S/.test(code)) return code
  const next = after.split('\n').find(line => line.trim() !== '')
  // Code at the line's beginning would end the block around the blank line, unless that ends there anyway.
  if (!next?.startsWith(selection)) return code
  const [first = '', ...others] = code.split('\n')
  const isOnlyFirst = !OPENS_BLOCK.test(first) && others.some(line => line.startsWith(selection))
  return isOnlyFirst ? selection + code : code.replace(/^(?=.*\S)/gm, selection)
}

const OPENS_BLOCK = /[:{([,]\s*$/
