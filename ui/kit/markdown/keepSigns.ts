import MarkdownIt, { type StateCore, type StateInline } from 'markdown-it'

/**
 * Answers are full of sums and names, and a sign that goes missing in them makes them wrong: Markdown would read
 * "5*3*2" as a "532" in which the 3 is emphasised.
 */
export function keepSigns(markdown: InstanceType<typeof MarkdownIt>): void {
  markdown.inline.State = TextWithSums
  markdown.inline.ruler.before('escape', 'windows_path', windowsPath)
  markdown.inline.ruler.before('emphasis', 'name', nameInUnderscores)
  markdown.core.ruler.push('figures', keepFiguresWhole)
}

class TextWithSums extends MarkdownIt.StateInline {
  /** An emphasis has begun, with a single sign, and may end in the middle of a word. */
  #isEmphasised = false
  /** The same with two signs. */
  #isStrong = false

  override scanDelims(start: number, canSplitWord: boolean) {
    const found = super.scanDelims(start, canSplitWord)
    if (this.src[start] !== '*') return found
    const [before, after] = [this.src[start - 1] ?? '', this.src[start + found.length] ?? '']
    if (/\d/.test(before) && /\d/.test(after)) return { ...found, can_open: false, can_close: false }
    if (found.length > 1) {
      const isPower = this.#isPower(start, start + found.length)
      const can_open = found.can_open && !isPower
      const can_close = found.can_close && (!isPower || (this.#isStrong && !/\d/.test(after)))
      this.#isStrong = can_open || (this.#isStrong && !can_close)
      return { ...found, can_open, can_close }
    }
    // "2*pi*r". Only where words have no blanks between them does emphasis begin in the middle of one.
    const isTimes = /[a-z\d)]/i.test(before) && /[a-z\d]/i.test(after)
    const can_open = found.can_open && !isTimes
    const can_close = found.can_close && (!isTimes || this.#isEmphasised)
    this.#isEmphasised = can_open || (this.#isEmphasised && !can_close)
    return { ...found, can_open, can_close }
  }

  /** "x**2", "radius**2" and "2**n", but not "un**believ**able". */
  #isPower(start: number, end: number): boolean {
    const base = /[a-z\d)]+$/i.exec(this.src.slice(Math.max(0, start - 2), start))?.[0] ?? ''
    const exponent = this.src.slice(end, end + 2)
    const isShort = base.length === 1 || /[\d)]$/.test(base)
    return base !== '' && (/^-?\d/.test(exponent) || (isShort && /^[a-z](?![a-z\d])/i.test(exponent)))
  }
}

/**
 * Answers name files as they are, and only escape what means something: in "C:\Users\Ana\.ssh" and "\\server\share" no
 * backslash may go missing, nor what follows it.
 */
function windowsPath(state: StateInline, silent: boolean): boolean {
  const { src, pos } = state
  if (src[pos] !== '\\') return false
  const before = src.slice(Math.max(0, pos - 3), pos)
  const form = /(?:^|[^a-z\d])[a-z]:$/i.test(before) || /^[a-z]:$/i.test(before) ? IN_PATH : SHARE
  const path =
    matchAt(form, src, pos) ?? (/[\w)%~.]$/.test(before) ? matchAt(HIDDEN_NAME, src, pos) : undefined)
  if (!path) return false
  if (!silent) state.pending += path
  state.pos += path.length
  return true
}

/** To its end: a blank belongs to it where another folder follows, and an asterisk where it stands for names. */
const IN_PATH = /(?:\\\*(?!\*)|[^\s*?"<>|`[\]]|(?<=\w) (?=[\w-]+\\))+/y
const SHARE = /\\\\[\w.$-]+\\(?:\\\*(?!\*)|[^\s*?"<>|`[\]])*/y
const HIDDEN_NAME = /\\(?=\.[a-z])/iy

function matchAt(form: RegExp, text: string, at: number): string | undefined {
  form.lastIndex = at
  return form.exec(text)?.[0]
}

/** "__init__.py" and "src/__Tests__"; "__init__" alone, too: nobody writes a strong word so. */
const NAME = /__(?:[a-z][a-z\d]{0,40}(?:_[a-z\d]{1,40}){0,5}__(?!\w)|[A-Za-z]\w{0,80}?__(?=[./\\]\w|\())/y

function nameInUnderscores(state: StateInline, silent: boolean): boolean {
  NAME.lastIndex = state.pos
  const name = /\w/.test(state.src[state.pos - 1] ?? '') ? undefined : NAME.exec(state.src)?.[0]
  if (!name) return false
  if (!silent) state.pending += name
  state.pos += name.length
  return true
}

/** A figure, with blanks between its thousands, and what it counts: "1 200,50 €", "12 kg", "US$ 5". */
const FIGURE =
  /((?:[A-Z]{0,3}\p{Sc}|\b[A-Z]{3})\s\d\S{0,20}|\d\S{0,20}(?:\s\d{3}\S{0,4}){0,4}\s(?:\p{Sc}|%|\p{L}{1,3})(?![\p{L}\d]))/u

/** In the narrow columns of a table, a figure stays on one line with its unit. */
function keepFiguresWhole({ tokens, Token }: StateCore): void {
  for (const [at, cell] of tokens.entries()) {
    if (!/^t[dh]_open$/.test(cell.type)) continue
    const inside = tokens[at + 1]
    if (!inside?.children) continue
    inside.children = inside.children.flatMap(token => {
      if (token.type !== 'text') return token
      // Of what `split` gives for one group, every second part is what the group has found.
      return token.content.split(FIGURE).map((content, part) => {
        const piece = new Token(part % 2 ? 'figure' : 'text', '', 0)
        piece.content = content
        return piece
      })
    })
  }
}
