import { wordsOf } from '../consequence/linkAddress.ts'
import { holdRequests } from './holdRequests.ts'
import { ACTING, mayAct } from './mayAct.ts'
import { watchPage } from './watchPage.ts'

// What the automation server is given to run.

/** What these scripts fail with when the page wants to send something, followed by what that is. */
export const WANTS = 'The page wants to send this: '

/** What they fail with when nothing is kept back any more. */
export const NOTHING = 'The page wants to send nothing.'

/** For its answers, and for changes that are put off for a moment. */
const TRIAL_PATIENCE_MS = 2_500
/** For changes that can be taken back a while. */
const STEP_PATIENCE_MS = 10_000

const MAY_ACT = `(url, isPart) => (${mayAct})(url, isPart, ${JSON.stringify(ACTING)}, ${wordsOf})`

/** Only a failure reaches us at once, so these scripts tell by one. */
const TELL = `((wanted) => {
  throw new Error(wanted ? ${JSON.stringify(WANTS)} + JSON.stringify(wanted) : ${JSON.stringify(NOTHING)})
})`

/**
 * Runs a script that acts on the page, and lets the page fetch only what changes nothing. What would act more than once
 * can ask whether the page wants to send something already.
 */
export function tryScript(act: string): string {
  return `async page => {
    const hold = await (${holdRequests})(page, ${watchPage}, ${MAY_ACT})
    page.context().hold = hold
    const failure = await hold.act(${act}).then(() => undefined, error => error)
    const wanted = await hold.settle(${TRIAL_PATIENCE_MS})
    if (wanted.length > 0) ${TELL}(wanted)
    if (failure) {
      await hold.end()
      throw failure
    }
  }`
}

/** Lets out what was told, and waits on. */
export const GO_ON = `async page => {
  const { hold } = page.context()
  await hold?.letOut()
  const wanted = await hold?.settle(${TRIAL_PATIENCE_MS}) ?? []
  if (wanted.length > 0) ${TELL}(wanted)
}`

/** Looks whether anything waits. */
export const LOOK = `async page => {
  ${TELL}(await page.context().hold?.look())
}`

/** Looks once it is done, too, what the page put off. */
export const WAIT = `async page => {
  ${TELL}(await page.context().hold?.settle(${STEP_PATIENCE_MS}))
}`

/** Lets out everything, and from then on keeps back nothing more. */
export const RELEASE = `async page => {
  if (!(await page.context().hold?.release())) ${TELL}()
}`

/** Keeps back nothing more. What still waits never goes out. */
export const END = `async page => {
  ${TELL}(await page.context().hold?.end())
}`
