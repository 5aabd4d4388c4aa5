import { THING } from '../consequence/addressMeaning.ts'
import { wordsThat } from '../consequence/commands.ts'
import { MAX_NAMES } from '../consequence/judgeFetched.ts'
import {
  ACTION_NAMES,
  PAGE_FILE,
  ROOT,
  SETTING,
  TOKEN_NAME,
  type wordsOf,
} from '../consequence/linkAddress.ts'
import { CHOOSING, CHOSEN, MEASURED, NUMBER } from '../consequence/setsValue.ts'

/**
 * Whether asking for an address may do something. Most hold nothing that could, so that only a few have to wait until
 * `judgeRequest` has judged them. Runs in the automation server, and gets there as its own source text.
 */
export function mayAct(
  url: string,
  isPart: boolean,
  { parts, words, ...names }: typeof ACTING,
  split: typeof wordsOf,
): boolean {
  // A part of the page that is kept as a file may be called so.
  if (isPart && new RegExp(names.file, 'i').test(url.replace(/[?#].*/s, ''))) return false
  let said = url
  try {
    said = decodeURIComponent(url)
  } catch {
    // It is no text.
  }
  if (split(said).some(word => words.includes(word) || parts.some(part => word.includes(part)))) return true
  if (new RegExp(names.setting).test(said)) return true
  const [path = '', query = ''] = said.split(/\?(.*)/s)
  const given = query.split(/[&;?]/)
  const parameters = given.map(parameter => parameter.split('=')[0] ?? '')
  const isAction = (word: string) => names.actions.includes(word) || /(?:action|cmd)$/.test(word)
  if (parameters.some(name => new RegExp(names.token, 'i').test(name) || split(name).some(isAction)))
    return true
  // "/fan?speed=3" and "/gpio/12/1".
  const isChoosing = parameters.some(name => split(name).some(word => names.choosing.includes(word)))
  if (!isChoosing && given.some(parameter => (isPart ? new RegExp(names.number) : /=./).test(parameter)))
    return true
  if (/\/\d+\/\d{1,3}$/.test(path)) return true
  const isRoot = (part: string) => new RegExp(names.root, 'i').test(part)
  const route = path
    .split('/')
    .slice(3)
    .filter(part => part !== '' && !isRoot(part))
  const [thing = '', end = ''] = route.slice(-2)
  // "/pump" and "/dim/30".
  if (!isPart && (route.length === 1 || split(thing).some(word => names.set.includes(word)))) return true
  // "/slots/7/zap", and "/heater/eco" or "/tv/channel/5" on a small device.
  const last = split(/^[\d.]+$/.test(end) ? thing : end).at(-1) ?? ''
  const isThere = /\d/.test(thing) || (!isPart && query === '' && route.length <= names.most)
  return isThere && last !== '' && !names.shown.includes(last) && !new RegExp(names.thing).test(last)
}

/** What can make an address act: wherever it stands in a word of it, as a word of its own, or in the name of a parameter. */
export const ACTING = {
  ...wordsThat(
    ({ cls, asLink, byCode }) => cls !== undefined && (byCode.startsWith('does') || asLink === 'adds'),
  ),
  actions: [...ACTION_NAMES],
  token: TOKEN_NAME.source,
  setting: SETTING.source,
  choosing: [...CHOOSING],
  number: `=${NUMBER.source}`,
  /** Only show something at the end of a path. */
  shown: wordsThat(({ asLink }) => /open|add|show/.test(asLink)).words,
  thing: THING.source,
  /** Stand before a value that they are set to. */
  set: [...MEASURED, ...CHOSEN],
  root: ROOT.source,
  most: MAX_NAMES,
  file: PAGE_FILE.source,
}
