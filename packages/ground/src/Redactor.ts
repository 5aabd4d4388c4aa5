const MARK = '[REDACTED]'
const MIN_REGISTERED_LENGTH = 6

/** Replaces secrets in texts: the values that were registered, and whatever has the shape of a secret. */
export class Redactor {
  /** Longest first, so that a value which contains another one vanishes whole. */
  #values: readonly string[] = []

  /** Shorter values than six characters are ignored: they would blank common words. */
  register(value: string): void {
    if (value.length < MIN_REGISTERED_LENGTH || this.#values.includes(value)) return
    this.#values = [...this.#values, value].sort((a, b) => b.length - a.length)
  }

  unregister(value: string): void {
    this.#values = this.#values.filter(each => each !== value)
  }

  /** For plain text. JSON text may come out broken: give the value to `redactValue` instead. */
  redact(text: string): string {
    let redacted = text
    for (const value of this.#values) {
      if (redacted.includes(value)) redacted = redacted.replaceAll(value, MARK)
    }
    if (!ANY_HINT.test(redacted)) return redacted
    for (const { redact } of PATTERNS) redacted = redact(redacted)
    return redacted
  }

  /** What people see of a long text. Its secrets go before the cut: half of one is no longer recognised. */
  beginningOf(text: string, max: number, more = ''): string {
    const clean = this.redact(text)
    return clean.length > max ? clean.slice(0, max) + more : clean
  }

  /**
   * A copy of a JSON value in which every text is redacted, and a text under a key such as "password" is replaced
   * whole. A record keeps its type.
   */
  redactValue<T>(value: T): T
  redactValue(value: unknown): unknown {
    if (typeof value === 'string') return this.redact(value)
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(item => this.redactValue(item))
    return Object.fromEntries(
      Object.entries(value).map(([key, member]) => [
        key,
        typeof member === 'string' && member && SECRET_KEY.test(key) ? MARK : this.redactValue(member),
      ]),
    )
  }
}

/** Serves every service, so that a secret registered by one is hidden by all. */
export const defaultRedactor = new Redactor()

const SECRET_KEY = /(?:(?:api|access|private|secret)[_-]?key|secret|token|password|passwd|authorization)$/i

interface Pattern {
  readonly name: string
  /** Stands in every text that the pattern matches, in any letter case. */
  readonly hint: string
  readonly redact: (text: string) => string
}

/** Applied in this order. Each takes time in proportion to the text, whatever the text is. */
export const PATTERNS: readonly Pattern[] = [
  pattern('anthropic-key', 'sk-ant-', /sk-ant-[\w-]{16,}/g),
  pattern('openai-key', 'sk-', /\bsk-(?:proj-)?[\w-]{20,}/g),
  pattern('github-token', 'gh[pousr]_|github_pat_', /\b(?:gh[pousr]_[A-Za-z0-9]{30,}|github_pat_\w{30,})/g),
  pattern('aws-access-key', 'AKIA|ASIA', /\b(?:AKIA|ASIA)[A-Z0-9]{16}\b/g),
  pattern('slack-token', 'xox', /\bxox[abposr]-[A-Za-z0-9-]{10,}/g),
  // A key may end in "-", after which there is no word boundary.
  pattern('google-api-key', 'AIza', /\bAIza[\w-]{35}(?!\w)/g),
  // The look-ahead finds the two dots once for each run of characters, before a word start is searched in it.
  pattern(
    'jwt',
    'eyJ',
    /(?<![\w-])(?=[\w-]+\.eyJ[\w-]{5,}\.[\w-]{8})((?:[\w-]*?-)??)eyJ[\w-]{5,}\.[\w-]+\.[\w-]+/g,
    `$1${MARK}`,
  ),
  { name: 'pem', hint: 'PRIVATE KEY', redact: redactPrivateKeys },
  pattern('bearer', 'bearer', /\b(bearer)\s+[\w.~+/-]{16,}=*/gi, `$1 ${MARK}`),
  pattern(
    'assignment',
    '(?:api|access|private)[_-]?key|secret|token|passw',
    /((?:(?:api|access|private)[_-]?key|secret|token|password|passwd)["']?\s*[:=]\s*)(?:"[^\s"',;]{6,}"|'[^\s"',;]{6,}'|[^\s"',;]{6,})/gi,
    `$1${MARK}`,
  ),
]

/** Most texts hold no hint of a secret, and one search tells. */
const ANY_HINT = new RegExp(PATTERNS.map(({ hint }) => hint).join('|'), 'i')

function pattern(name: string, hint: string, find: RegExp, replacement = MARK): Pattern {
  return { name, hint, redact: text => text.replace(find, replacement) }
}

const KEY_BEGIN = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/g
const KEY_END = /-----END [A-Z0-9 ]*PRIVATE KEY-----/g

/** Of a file or an output that was read in part. */
const CUT_OFF_KEY = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----(?:(?:\s|\\[nr])+[A-Za-z0-9+/=]{20,})+/g

/** One expression for the whole block would search the text's rest again for every begin line without an end. */
function redactPrivateKeys(text: string): string {
  let redacted = ''
  let kept = 0
  for (;;) {
    KEY_BEGIN.lastIndex = kept
    const begin = KEY_BEGIN.exec(text)
    KEY_END.lastIndex = KEY_BEGIN.lastIndex
    if (!begin || !KEY_END.test(text)) return redacted + text.slice(kept).replace(CUT_OFF_KEY, MARK)
    redacted += text.slice(kept, begin.index) + MARK
    kept = KEY_END.lastIndex
  }
}
