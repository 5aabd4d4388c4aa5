import { isCode, isPlaceholder, isQuotedCode, isSaidOfPassword } from './isCode.ts'
import { NOTED_HINT, withoutNotedPasswords } from './notedPasswords.ts'
import { SERVICE_KEYS } from './serviceKeys.ts'

/** Stands in a text where a secret was. */
export const REDACTED = '[REDACTED]'

/**
 * Who reads a redacted text. Logs, notifications and histories may be read by `anyone` and lose all that looks like
 * a secret. The `model` has to work on what it reads, so code stays code. The `decider` of an approval must see
 * everything that can act: whoever names a package or a file may make its name look like a key.
 */
export type Reader = 'anyone' | 'model' | 'decider'

interface Pattern {
  readonly name: string
  /** Stands in every text that the pattern matches, in any letter case. */
  readonly hint: string
  readonly redact: (text: string) => string
}

const KEY_NAME =
  '(?:api|access|private|secret|account|encryption|signing|master|pre-?shared)[_-]?key(?:[_-]?base)?'
/** A shell's PWD is the folder that it works in. */
const PWD = '(?<![a-z])pwd(?!["\']?\\s*[:=]\\s*["\']?(?:[/~$`]|[a-z]:[\\\\/]))'
/** Alone, "pass" is an everyday word. */
const PASS = String.raw`(?<=_)pass|(?<![\w-])pass(?==|\\?["']?\s*:\s*\\?["'](?!pass)[\x21-\x7e]+\\?["'])`
const SECRET_NAME = `(?:${KEY_NAME}|secret|token|password|passwd|passphrase|(?<![a-z])psk|${PWD}|${PASS})`

/** Applied in this order. Each takes time in proportion to the text, whatever the text is. */
export const PATTERNS: readonly Pattern[] = [
  pattern('anthropic-key', 'sk-ant-', /sk-ant-[\w-]{16,}/g),
  token('openai-key', 'sk-', /sk-(?:proj-)?[\w-]{20,}/g),
  token('github-token', 'gh[pousr]_|github_pat_', /(?:gh[pousr]_[A-Za-z0-9]{30,}|github_pat_\w{30,})/g),
  token('aws-access-key', 'AKIA|ASIA', /(?:AKIA|ASIA)[A-Z0-9]{16}\b/g),
  token('slack-token', 'xox', /xox[abposr]-[A-Za-z0-9-]{10,}/g),
  // A key may end in "-", after which there is no word boundary.
  token('google-api-key', 'AIza', /AIza[\w-]{35}(?!\w)/g),
  // The look-ahead finds the two dots once for each run of characters, before a word start is searched in it.
  pattern(
    'jwt',
    'eyJ',
    /(?<![\w-])(?=[\w-]+\.eyJ[\w-]{5,}\.[\w-]{8})((?:[\w-]*?-|(?<=\\)[nrt])??)eyJ[\w-]{5,}\.[\w-]+\.[\w-]+/g,
    `$1${REDACTED}`,
  ),
  token(
    'service-key',
    SERVICE_KEYS.map(([beginning]) => beginning).join('|'),
    new RegExp(`(?:${SERVICE_KEYS.map(parts => parts.join('')).join('|')})(?!\\w)`, 'g'),
  ),
  {
    name: 'sign-in',
    hint: '://|machine\\s|:\\*:|:543\\d:|"auth"|_auth|curl\\s|,[\\w/+]{40}|webhooks/|slack\\.com/services/|identified\\s|mysql|mariadb',
    redact: text => SIGN_INS.reduce((redacted, form) => redacted.replace(form, hideSignIn), text),
  },
  {
    name: 'element',
    hint: `${SECRET_NAME}>`,
    redact: text => text.replace(ELEMENT, hideElement),
  },
  {
    name: 'note',
    hint: NOTED_HINT,
    redact: text => withoutNotedPasswords(text, REDACTED),
  },
  {
    name: 'constant',
    hint: '[a-z]_?(?:key|salt|secret|token|pass(?:w(?:or)?d)?|pwd)["\']\\s*,',
    redact: text => text.replace(CONSTANT, hideConstant),
  },
  { name: 'pem', hint: 'PRIVATE KEY', redact: text => redactPrivateKeys(text) },
  // A value that was cut off is short.
  pattern('bearer', 'bearer', /\b(bearer)\s+(?:[\w.~+/-]{16,}=*|[\w.~+/-]+(?=…))/gi, `$1 ${REDACTED}`),
  // JSON within JSON has a backslash in front of its quotes.
  pattern(
    'assignment',
    `${KEY_NAME}|secret|token|pass|pwd|psk`,
    new RegExp(
      `(${SECRET_NAME}\\\\?["']?\\s*(?:[:=]|=>(?=\\s*["']))\\s*)(?:"[^\\s"',;]{6,}"|\\\\"[^\\s"',;]{6,}\\\\"|'[^\\s"',;]{6,}'|[^\\s"',;]{6,}|["']?[^\\s"',;…]+…)`,
      'gi',
    ),
    `$1${REDACTED}`,
  ),
]

/** What stands before a password, and the password. */
const SIGN_INS: readonly RegExp[] = [
  // postgres://ana:secret@host
  /(:\/\/[^\s/?#:@"'<>]{0,200}:)([^\s/?#@"'<>]{1,300})(?=@)/g,
  // .netrc, also over several lines
  /(\bmachine\s{1,9}\S{1,200}\s{1,9}(?:(?:login|account)\s{1,9}\S{1,200}\s{1,9}){1,2}password\s{1,9})(\S+)/g,
  // .pgpass, also as a search shows its lines: with the file and the number before them
  /(?<=^|\n)((?:[^\s:]{1,300}:)?(?:\s{0,9}\d{1,7}[:\t])?[^\s:/]{1,200}:(?:543\d|\*):[^\s:]{1,100}:[^\s:]{1,100}:)(\S+)/g,
  // Of registries, with the name and the password in one.
  /((?:"auth"\s*:\s*"|\b_auth\s*=\s*"?))((?=[\w+/]*[A-Z])(?=[\w+/]*\d)[\w+/]{8,}={0,2})(?!\w)/g,
  /(\bcurl(?=\s)(?:[^\n\\]|\\\r?\n|\\.){0,300}?\s(?:-\w{0,9}u|--user)[ =]?["']?[^\s:"']{1,100}:)([^\s"']+)/g,
  // A list of access keys; the one before is hidden already.
  /((?:A[KS]IA[A-Z0-9]{16}|\[REDACTED\])\s?,\s?)([A-Za-z0-9/+]{40})(?![\w/+])/g,
  /(\bIDENTIFIED\s{1,9}(?:WITH\s{1,9}\S{1,100}\s{1,9})?BY\s{1,9}["'])([^"'\n]{1,200})/g,
  /(\b(?:user|to)\s[^\n]{1,200}?\sidentified (?:with \S{1,100} )?by ["'])([^"'\n]{1,200})/g,
  /(\b(?:mysql|mariadb)[\w-]{0,20}(?=\s)(?:[^\n\\]|\\\r?\n|\\.){0,300}?\s-p["']?)([^\s"']+)/g,
  // Whoever knows such an address can write there.
  /(\b(?:hooks\.slack\.com\/services|discord(?:app)?\.com\/api\/webhooks)\/)([\w/-]{20,})/g,
]

function hideSignIn(all: string, before: string, secret: string): string {
  return isPlaceholder(secret) ? all : before + REDACTED
}

/** define('DB_PASSWORD', 'secret'), setenv("API_TOKEN", "secret") */
const CONSTANT =
  /(\(\s{0,9}(["'])[A-Z][A-Z\d_]{0,60}?(?:(PASS(?:W(?:OR)?D)?|PWD|SECRET|TOKEN)|_KEY|_SALT)\2\s{0,9},\s{0,9})(["'])((?:(?!\4)[^\n\\]|\\.){5,200})\4/g

function hideConstant(
  all: string,
  before: string,
  _quote: string,
  secretName: string | undefined,
  quote: string,
  value: string,
): string {
  const [, name = ''] = /(\w+)/.exec(before) ?? []
  // Other keys are names as well, as of what is kept in a cache.
  const isName = /^[A-Z]+(?:_[A-Z]+)+$/.test(value) || isQuotedCode(value, name)
  const isSecret = secretName ? !isName : value.length >= 16 && /[^\w.:/-]|\d/.test(value)
  return isSecret && !isPlaceholder(value) ? before + quote + REDACTED + quote : all
}

/** <password>secret</password>, also with attributes */
const ELEMENT = new RegExp(
  `(<[\\w:.-]{0,60}${SECRET_NAME}(?:\\s[^<>]{0,200})?>)([^<>\\n]{4,300})(?=</)`,
  'gi',
)

function hideElement(all: string, before: string, value: string): string {
  const [name = ''] = /[\w:.-]+/.exec(before) ?? []
  // Only passwords may be words.
  const isWord = /(?:token|key)$/i.test(name) && /^[a-z]+$/i.test(value)
  return isWord || isPlaceholder(value.trim()) || isQuotedCode(value, name) ? all : before + REDACTED
}

/** As the patterns, but line by line, so that each line of a file can be compared with what the model has read of it. */
const MODEL_RULES: Readonly<Record<string, Pattern['redact']>> = {
  pem: text => redactPrivateKeys(text, KEY_LINE),
  bearer: text =>
    text.replace(/\b(bearer[^\S\n]+)([\w.~+/-]{16,}=*)/gi, (all, scheme: string, value: string) =>
      isCode(value) ? all : scheme + REDACTED,
    ),
  assignment: text => text.replace(MODEL_ASSIGNMENT, redactAssigned),
}

const MODEL_ASSIGNMENT = new RegExp(
  `(${SECRET_NAME})(\\\\?["']?[^\\S\\n]*(?:=>(?=[^\\S\\n]*["'])|[:=])[^\\S\\n]*)(?:(\\\\?["'])([^\\s"',;]{5,})\\3|([^\\s"',;]{5,}))`,
  'gi',
)

function redactAssigned(
  all: string,
  word: string,
  link: string,
  quote: string | undefined,
  quoted: string,
  bare: string,
  at: number,
  text: string,
): string {
  if (!quote) return isCode(bare) ? all : word + link + REDACTED
  const end = at + word.length
  const name = text.slice(Math.max(end - quoted.length, 0), end)
  return isQuotedCode(quoted, name) || isSaidOfPassword(quoted) ? all : word + link + quote + REDACTED + quote
}

export const PATTERNS_FOR: Readonly<Record<Reader, readonly Pattern[]>> = {
  anyone: PATTERNS,
  model: PATTERNS.map(each => ({ ...each, redact: MODEL_RULES[each.name] ?? each.redact })),
  decider: [],
}

/** Most texts hold no hint of a secret, and one search tells. */
export const ANY_HINT = new RegExp(PATTERNS.map(({ hint }) => hint).join('|'), 'i')

function pattern(name: string, hint: string, find: RegExp, replacement = REDACTED): Pattern {
  return { name, hint, redact: text => text.replace(find, replacement) }
}

/** It begins a word. In JSON text that may stand behind the code of a line break, whose letter is no part of it. */
function token(name: string, hint: string, { source, flags }: RegExp): Pattern {
  return pattern(name, hint, new RegExp(`(?<!(?<!\\\\)[nrt]|[^\\Wnrt])${source}`, flags))
}

const KEY_BEGIN = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/g
const KEY_END = /-----END [A-Z0-9 ]*PRIVATE KEY-----/g

/** Of a file or an output that was read in part. In a field of a page, all stands on one line. */
const CUT_OFF_KEY =
  /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----(?:\s|\\[nr])*[A-Za-z0-9+/=]{20,}(?:(?:\s|\\[nr])+[A-Za-z0-9+/=]{20,})*/g

/** Tells a key from a program that only names its first and last line. */
const KEY_LINE = /[A-Za-z0-9+/=]{20}/

/**
 * One expression for the whole block would search the text's rest again for every begin line without an end. A block
 * without the `needed` text stays.
 */
function redactPrivateKeys(text: string, needed?: RegExp): string {
  let redacted = ''
  let kept = 0
  for (;;) {
    KEY_BEGIN.lastIndex = kept
    const begin = KEY_BEGIN.exec(text)
    const inside = KEY_BEGIN.lastIndex
    KEY_END.lastIndex = inside
    const end = begin && KEY_END.exec(text)
    if (!end) return redacted + text.slice(kept).replace(CUT_OFF_KEY, REDACTED)
    const isKey = needed?.test(text.slice(inside, end.index)) ?? true
    redacted +=
      text.slice(kept, begin.index) + (isKey ? REDACTED : text.slice(begin.index, KEY_END.lastIndex))
    kept = KEY_END.lastIndex
  }
}
