import { isWindows } from '@velmora/ground'

/** A name may hold these, and a shell would take them for its own, even in double quotes. */
const SHELL_SIGNS = /["`$\\]/g
const PLAIN = /^[\p{L}\p{N}_./@+-]*$/u

/** Puts the file in the editor, and its folder, into a plug-in's command line, so that no name can become a command. */
export function fillCommand(command: string, path: string | undefined): string {
  if (!/\{(?:file|dir)\}/.test(command)) return command
  if (!path) throw new Error('Open a file first: this command works on the file you are in.')
  const file = path.replace(SHELL_SIGNS, '')
  const values = { file, dir: file.includes('/') ? file.slice(0, file.lastIndexOf('/')) : '.' }
  return command.replace(/\{file\}|\{dir\}/g, (name, at: number) =>
    quoted(name === '{file}' ? values.file : values.dir, quoteAt(command, at)),
  )
}

/** Whether the name of a file would come out changed. */
export function losesSigns(path: string): boolean {
  return path.search(SHELL_SIGNS) >= 0
}

function quoted(value: string, quote: Quote): string {
  // Programs take a word that begins with a dash for an option.
  const path = value.startsWith('-') ? `./${value}` : value
  if (quote === "'") return path.replaceAll("'", "'\\''")
  return quote === '"' || PLAIN.test(path) ? path : `"${path}"`
}

type Quote = '"' | "'" | ''

/** The quotes that a place in a command line stands in. */
function quoteAt(command: string, at: number): Quote {
  let quote: Quote = ''
  for (let i = 0; i < at; i++) {
    const sign = command[i]
    // In the shell of Windows neither sign is special.
    if (isWindows() && sign !== '"') continue
    if (sign === '\\' && quote !== "'") i++
    else if (sign === quote) quote = ''
    else if (quote === '' && (sign === '"' || sign === "'")) quote = sign
  }
  return quote
}
