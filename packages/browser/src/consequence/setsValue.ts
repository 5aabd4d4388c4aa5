import { isThing } from './addressMeaning.ts'
import { deedsOf } from './commands.ts'
import { isId, type LinkAddress, PROGRAM, wordsOf } from './linkAddress.ts'
import { phrasesOf } from './phrases.ts'

/**
 * Whether an address gives one thing a value, as small devices have it, whatever that thing is called: "/fan?speed=3" and
 * "/gpio/12/1". What is read with a number is a list, as "/orders?page=3" is, or says by the number which part is wanted.
 */
export function setsValue({ path, parameters }: LinkAddress, mayBeWord: boolean): boolean {
  const [thing = '', value = ''] = path.slice(-2)
  const kind = wordsOf(thing).at(-1) ?? ''
  if (MEASURED.has(kind) && /\d/.test(value)) return true
  if (CHOSEN.has(kind) && mayBeWord && value !== '') return true
  const end = path.findLast(part => !isId(part)) ?? ''
  const words = wordsOf(end.replace(/\.\w+$/, ''))
  if (words.length === 0 || words.some(shows)) return false
  if (/^\d+$/.test(thing) && /^\d{1,3}$/.test(value)) return true
  const names = parameters.map(([name]) => wordsOf(name))
  if (names.flat().some(word => CHOOSING.has(word))) return false
  const isProgram = PROGRAM.test(end) && !end.endsWith('.cgi')
  return parameters.some(([, given = ''], index) => {
    const [name = '', ...more] = names[index] ?? []
    const isValue = SET_TO.test(given) || (mayBeWord && given !== '')
    return (!isProgram && isValue) || (more.length === 0 && given !== '' && orders(name))
  })
}

export const NUMBER = /[-+]?\d{1,3}(?:\.\d+)?$/

const SET_TO = new RegExp(`^${NUMBER.source}`)

/** Is in the names of parameters by which a page says what it wants to read. */
export const CHOOSING: ReadonlySet<string> = new Set(
  phrasesOf(`
    id, ids, uid, key, slug, ref, name, path, type, kind, tag, tags, category, parent, user, view, tab, context, version,
    page, pages, per, limit, offset, skip, take, cursor, start, end, index, count, size, width, height, length, min, max,
    date, day, week, month, year, time, from, to, since, until, before, after, lat, lon, lng, zoom,
    fields, include, exclude, with, filter, sort, order, by, q, query, search, term, format, lang, language, locale,
    city, place, country, region, currency, symbol, topic, section, panel, dialog, eio, transport, sid
  `),
)

/** What is set to a number, and that no program numbers: "/dim/30". */
export const MEASURED: ReadonlySet<string> = new Set(
  phrasesOf(`
    brightness, bri, dim, dimmer, level, volume, vol, speed, temp, temperature, thermostat, setpoint, position, pos,
    angle, servo, pwm, duty, intensity, color, colour, rgb, hue, saturation, heat, blind, shutter, gpio, zone
  `),
)

/** What is set to one of a few names: "/mode/party". */
export const CHOSEN: ReadonlySet<string> = new Set(phrasesOf('mode, scene, effect, preset, color, colour'))

function shows(word: string): boolean {
  return isThing(word) || deedsOf(word).some(({ cls, asLink }) => !cls || /open|add|show/.test(asLink))
}

/** Whether a page's code that uses a word tells something to do it. */
export function orders(word: string): boolean {
  return (
    !isThing(word) &&
    deedsOf(word).some(({ cls, byCode, isAmbiguous }) => {
      return cls && !isAmbiguous && /^does(?: to one)?$/.test(byCode)
    })
  )
}
