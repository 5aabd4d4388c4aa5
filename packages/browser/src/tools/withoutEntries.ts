const HIDDEN = '••••••'

/** Hides what a step entered, and what stood in the field: the server's log of a failed step repeats both. */
export function withoutEntries(log: string): string {
  return log
    .replace(/^( *- (?:fill|elementHandle\.type)\(").*?("\))$/gms, `$1${HIDDEN}$2`)
    .replace(/( value=")[^"]*/g, `$1${HIDDEN}`)
}
