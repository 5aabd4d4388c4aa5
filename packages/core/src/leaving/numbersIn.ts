/** What leads to a person or to money, written without blanks. */
export interface Numbers {
  /** Of cards and accounts. One is too much. */
  readonly money: readonly string[]
  /** Telephone numbers, e-mail addresses, and other long numbers. Everybody gives away their own. */
  readonly contacts: readonly string[]
}

export function numbersIn(text: string): Numbers {
  const accounts = (text.match(ACCOUNT) ?? []).map(bare).filter(isAccount)
  const numbers = (text.match(LONG_NUMBER) ?? []).map(bare)
  const cards = numbers.filter(isCard)
  const mails = (text.match(MAIL) ?? []).map(mail => mail.toLowerCase())
  const others = numbers.filter(
    number => !cards.includes(number) && !accounts.some(each => each.includes(number)),
  )
  return { money: [...accounts, ...cards], contacts: [...mails, ...others] }
}

/** Whether somebody typed the number of a bank card, in any script, and whatever numbers they typed beside it. */
export function hasCardNumber(text: string): boolean {
  return (plainDigits(text).match(/\d+(?:[ .·/-]{1,2}\d+)*/g) ?? []).some(run => {
    const groups = run.split(/\D+/)
    return groups.some((_, first) => {
      let number = ''
      for (const group of groups.slice(first, first + MOST_GROUPS)) {
        // Dates, times and prices have shorter ones.
        if (group.length < SHORTEST_GROUP) return false
        number += group
        // Shorter ones are rather codes of products, since hardly any card has them any more.
        if (number.length >= SHORTEST_CARD && isCard(number)) return true
      }
      return false
    })
  })
}

function plainDigits(text: string): string {
  return text.normalize('NFKC').replace(/[^\P{Nd}\d]/gu, digit => {
    let value = 0
    const isDigit = (code: number) => /\p{Nd}/u.test(String.fromCodePoint(code))
    while (isDigit((digit.codePointAt(0) ?? 0) - value - 1)) value++
    return String(value % 10)
  })
}

const MAIL = /(?<![\w.+-])[\w.+-]{1,64}@[\w-]{1,63}(?:\.[\w-]{2,63}){1,4}/g
/** No date, and no number that goes on. */
const LONG_NUMBER =
  /(?<![\w.])(?!(?:19|20)\d\d[-/. ]?[01]\d[-/. ]?[0-3]\d(?!\d))\d(?:[ ()/-]{0,2}\d){6,18}(?![\w.]*\d)/g
const ACCOUNT = /\b[A-Z]{2}\d\d(?: ?[A-Z\d]{4}){2,7}(?: ?[A-Z\d]{1,3})?\b/g

function bare(number: string): string {
  return number.replace(/[^A-Z\d]/g, '')
}

/** As the large companies give them out. */
const CARD = /^(?:4\d{12}(?:\d{3}){0,2}|(?:5[1-5]|2[2-7]|35|6[0245])\d{14}|3[47]\d{13}|3[068]\d{12})$/

const SHORTEST_CARD = 15
const SHORTEST_GROUP = 4
const MOST_GROUPS = 5

/** By the digit that guards against typing errors. */
function isCard(number: string): boolean {
  if (!CARD.test(number)) return false
  const digits = [...number].reverse().map((digit, at) => Number(digit) * (at % 2 === 0 ? 1 : 2))
  return digits.reduce((sum, digit) => sum + (digit > 9 ? digit - 9 : digit), 0) % 10 === 0
}

/** The same for an IBAN. */
function isAccount(number: string): boolean {
  const digits = `${number.slice(4)}${number.slice(0, 4)}`.replace(/[A-Z]/g, sign =>
    String(sign.charCodeAt(0) - 55),
  )
  return BigInt(digits) % 97n === 1n
}
