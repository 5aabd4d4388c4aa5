const LINES = 5

/**
 * Why a program ended, as far as its last words say: from the line on that speaks of an error, without where in the
 * program it was. A program that speaks of none may still have told something at its end.
 */
export function reasonIn(lines: readonly string[]): readonly string[] {
  const words = withoutPlaces(lines)
  const from = errorIn(words)
  return from === undefined ? words.slice(-LINES) : words.slice(from, from + LINES)
}

/** The sentence by which a program calls its error; nothing when it speaks of none. */
export function errorLineIn(lines: readonly string[]): string | undefined {
  const words = withoutPlaces(lines)
  const from = errorIn(words)
  return from === undefined ? undefined : words[from]
}

/** Where the last error begins, which may be told in several lines. */
function errorIn(words: readonly string[]): number | undefined {
  const from = words.findLastIndex(speaksOfError)
  if (from === -1) return undefined
  return words.findLastIndex((line, at) => at < from && !speaksOfError(line)) + 1
}

const ERROR =
  /error|exception|fatal|panic|cannot|can['’]t|could ?n[o'’]t|unable|fail|not found|no such|denied|refused|required|missing|invalid/i

/** What is indented belongs to a line before. */
const speaksOfError = (line: string) => /^\S/.test(line) && ERROR.test(line)

/** Stands below the code that it points at. */
const MARK = /^\s*[\^~]+\s*$/

/** A step of the way there, and the version of what ran the program. */
const PLACE =
  /^\s+(?:at\s|File ".*", line \d)|^\s+\.\.\. \d+ lines |^(?:node:|file:\/\/|\/|[A-Z]:\\)\S*:\d+$|^Traceback |^Require stack:|^- (?:node:|\/|[A-Z]:\\)|^Node\.js v\d/

function withoutPlaces(lines: readonly string[]): readonly string[] {
  const words: string[] = []
  let isDetail = false
  for (const line of lines) {
    // Node.js lists the error's fields behind the last step.
    if (isDetail) isDetail = line !== '}'
    else if (MARK.test(line)) words.pop()
    else if (PLACE.test(line)) isDetail = line.endsWith(' {')
    else words.push(line)
  }
  return words
}
