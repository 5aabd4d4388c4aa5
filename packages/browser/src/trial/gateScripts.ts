import { wordsOf } from '../consequence/linkAddress.ts'
import { askDoor, type GateLine } from './gate/askDoor.ts'
import { awaitRest } from './gate/awaitRest.ts'
import { findStuck } from './gate/findStuck.ts'
import { followTabs } from './gate/followTabs.ts'
import { hearPages } from './gate/hearPages.ts'
import { holdRequests } from './gate/holdRequests.ts'
import { holdWork } from './gate/holdWork.ts'
import { keepPatience } from './gate/keepPatience.ts'
import { keepStorage } from './gate/keepStorage.ts'
import { openGate } from './gate/openGate.ts'
import { sendAnew } from './gate/sendAnew.ts'
import type { Pressing } from './gate/serverBrowser.ts'
import { watchPage } from './gate/watchPage.ts'
import { watchSignIns } from './gate/watchSignIns.ts'
import { watchWorkers } from './gate/watchWorkers.ts'
import { ACTING, mayAct } from './mayAct.ts'

// What the automation server is given to run.

/** What these scripts fail with when all is well: after one that succeeds, the server waits for the page. */
export const DONE = 'All is as it should be.'
export const NEW = 'New gate. '

/** For its answers, and for changes that are put off for a moment. */
const PRESS_PATIENCE_MS = 2_500
/** For changes that can be taken back a while. */
const STEP_PATIENCE_MS = 10_000
/** For mails that can be, before their page is left. */
export const LAST_PATIENCE_MS = 30_000

const PARTS = `{
  askDoor: ${askDoor},
  awaitRest: ${awaitRest},
  findStuck: ${findStuck},
  followTabs: ${followTabs},
  hearPages: ${hearPages},
  holdRequests: ${holdRequests},
  sendAnew: ${sendAnew},
  watchSignIns: ${watchSignIns},
  watchWorkers: ${watchWorkers},
  keepStorage: ${keepStorage},
  mayAct: (url, isPart) => (${mayAct})(url, isPart, ${JSON.stringify(ACTING)}, ${wordsOf}),
  watch: ${JSON.stringify(String(watchPage))},
  keepPatience: ${JSON.stringify(String(keepPatience))},
  holdWork: ${JSON.stringify(String(holdWork))},
}`

/** Opens the gate where there is none: in a new browser, before it shows a page. */
export function openingScript(line: GateLine): string {
  return `async page => {
    const browser = page.context()
    const isNew = !browser.gate
    browser.gate ??= (${openGate})(page, { line: ${JSON.stringify(line)}, ...${PARTS} })
    await (await browser.gate).tellTabs()
    throw new Error((isNew ? ${JSON.stringify(NEW)} : '') + ${JSON.stringify(DONE)})
  }`
}

/** Gives the tab in front to a task's page. It fails with the tab's name, which `claimedIn` reads. */
export function claimScript(owner: string): string {
  return `async page => {
    const id = await (await page.context().gate).claim(page, ${JSON.stringify(owner)})
    throw new Error(${JSON.stringify(DONE)} + ' ' + id)
  }`
}

export function claimedIn(answer: string): string | undefined {
  return new RegExp(`${DONE} (\\w+)`).exec(answer)?.[1]
}

/** Runs a script that acts on a task's page. */
export function pressScript(act: string, pressing: Omit<Pressing, 'patienceMs'>): string {
  const given = JSON.stringify({ ...pressing, patienceMs: PRESS_PATIENCE_MS })
  return `async page => {
    await (await page.context().gate).press(page, ${act}, ${given})
    throw new Error(${JSON.stringify(DONE)})
  }`
}

/** Waits for what the page put off, before it may be left or before another step. */
export function restScript(isLeaving: boolean): string {
  return `async page => {
    await (await page.context().gate)?.rest(page, ${isLeaving ? LAST_PATIENCE_MS : STEP_PATIENCE_MS})
    throw new Error(${JSON.stringify(DONE)})
  }`
}

/** Waits for what the site answers, and for what the page makes of it. */
export const REST_A_MOMENT = `async page => {
  await (await page.context().gate)?.rest(page, ${PRESS_PATIENCE_MS})
  throw new Error(${JSON.stringify(DONE)})
}`

/** Puts back what a step changed in what the site keeps in the browser. */
export function takeBackScript(step: string): string {
  return `async page => {
    await (await page.context().gate)?.storage.takeBack(page, ${JSON.stringify(step)})
    throw new Error(${JSON.stringify(DONE)})
  }`
}

export const TAKE_BACK_MORE = `async page => {
  await (await page.context().gate)?.storage.takeBackMore(page)
  throw new Error(${JSON.stringify(DONE)})
}`

/** Closes the page if it hangs, or else any other that does. */
export const CLOSE_STUCK = `async page => {
  await (await page.context().gate)?.closeStuck(page)
  throw new Error(${JSON.stringify(DONE)})
}`

/** The server tells with any answer what the browser shows now. */
export const NOTHING = 'async () => {}'
