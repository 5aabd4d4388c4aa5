import type { SentRequest } from '../trial/SentRequest.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { isSetOn, type Parameter, wordsOf } from './linkAddress.ts'
import { normalizeLabel } from './phrases.ts'
import { sayingOf } from './toldCommands.ts'

/**
 * Whether a form tells its site not to do what it holds, as the button that sends it says, too: "answer=No" to "Are you sure?", or
 * "preview_sql=1" by "Preview SQL".
 */
export function saysItWaits(name: string, declines: boolean, request: SentRequest): boolean {
  if (!declines && !isHarmlessName(name)) return false
  const { brought, isForm } = sayingOf(request)
  const isAnswer = ([, value = '']: Parameter) => normalizeLabel(value) === normalizeLabel(name)
  const isPreview = (each: Parameter) => wordsOf(each[0])[0] === 'preview' && isSetOn(each)
  return isForm && brought.some(declines ? isAnswer : isPreview)
}
