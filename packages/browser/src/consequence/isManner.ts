import { isActionName, isAdded, isRoute, type Parameter, PROGRAM, wordsOf } from './linkAddress.ts'

/** Whether a parameter only says how an answer is wanted, or which part of the program gives it: "show_query=1", "max_rows=50". */
export function isManner(each: Parameter): boolean {
  const [name, value = ''] = each
  const words = wordsOf(name)
  const isSwitch = words.some(word => SHOWN_HOW.test(word)) && /^(?:true|false|on|off|1|0)$/.test(value)
  const isCount = /^\d+$/.test(value) && words.some(word => /^(?:rows|limit|pos)$/.test(word))
  // "back=index.php?table=guests"
  const isBack = !isActionName(name) && PROGRAM.test(value.replace(/\?.*/s, ''))
  // A button to the next page brings its arrow.
  const isSilent = /^[\s<>]*$/.test(value)
  return isSwitch || isCount || isBack || isSilent || isAdded(each) || isRoute(each)
}

/** "is_distinct=1" and "profiling=on" tell of an answer which one it is to be. */
const SHOWN_HOW = /^(?:no|show|is|printview|single|profiling|reload|checks)$/
