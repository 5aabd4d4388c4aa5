import { SAID_OF_PASSWORDS } from './passwordWords.ts'

/**
 * Whether what stands after "token:" or "password =" is a part of a program: a word, a type, a member, a call or a
 * template, such as `string):`, `self.token`, `read(file)` or `{token}`. A value with digits or marks, such as
 * `Sommer2024!`, is none.
 */
export function isCode(value: string): boolean {
  return CODE.test(value.replace(CALLED, 'f')) || TEMPLATE.test(value)
}

/**
 * Whether the quoted text after a name, which ends in `name`, is no secret either: a template, a colour, rules such as
 * "required|min:8", or a name itself, as in `"input_token": "next_token"` and `CLIENT_SECRET = "CLIENT_SECRET"`. People
 * choose words for their passwords, but never for tokens and keys.
 */
export function isQuotedCode(value: string, name: string): boolean {
  if (TEMPLATE.test(value) || COLOUR.test(value) || SHORT_WORD.test(value) || RULES.test(value)) return true
  if (/(?:token|key)$/i.test(name) && (NAME.test(value) || CONSTANT.test(value))) return true
  return value.includes('_') && value.toLowerCase() === name.toLowerCase()
}

/** Whether it is what instructions write in place of a password, or what a program puts in. */
export function isPlaceholder(value: string): boolean {
  return PLACEHOLDER.test(value)
}

/** Whether it only tells how a password is kept, or that one is needed. */
export function isSaidOfPassword(value: string): boolean {
  return SAID.test(value)
}

const SAID = new RegExp(`^(?:${SAID_OF_PASSWORDS})[.)]*$`, 'iu')

const PLACEHOLDER =
  /^(?:\$\w+|[$%#]?\{.*\}\W*|%\w|\*+|x+|\.+|(?:my|your)?[_-]?(?:pass|password|passwd|pwd|secret|token))$/i

const CODE = new RegExp(
  [
    // Grammars begin with a number: "token = 1*tchar".
    /^(?:\d\*)?[!&*({[<`=$]*/,
    // A word or a member,
    /[A-Za-z_]+(?:(?:\.|::|->)[A-Za-z_]+)*/,
    // alone or with its type, index or arguments, which hold no digits but a number of its own. If "(:)" were such a
    // number too, a few dozen of them would take for ever.
    /(?:[:.`]*|(?=[()[\]{}<>|])(?:[A-Za-z_.:()[\]{}<>|*&=-]|[([][:-]*\d[\d:-]*[)\]])*)$/,
  ]
    .map(({ source }) => source)
    .join(''),
)
/** Names of functions may hold digits. */
const CALLED = /(?<![\w.])[\w.]+(?=\()/g
const TEMPLATE = /^(?:[$%]?\{[A-Za-z_][^{}]*\}|%\([a-z_]+\)s|%[srd])?\W*$/
const COLOUR = /^#(?:[\da-f]{3}){1,2}$/i
const RULES = /^[a-z_]+(?::[\w,]+)?(?:\|[a-z_]+(?::[\w,]+)?)+$/
const SHORT_WORD = /^[A-Za-z]{1,5}$/
const NAME = /^[A-Za-z_]*(?:_token|_key|[A-Za-z]Token|[A-Za-z]Key)$/
const CONSTANT = /^[A-Z_]+_(?:TOKEN|KEY)$/
