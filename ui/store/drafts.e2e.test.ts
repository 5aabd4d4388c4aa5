import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import type { Drafts } from '../../src/shared/bridge/index.ts'
import { sampleAgent, VELMORA } from '../testing/automation.ts'
import { CodeProject } from '../testing/codeProject.ts'
import { NOTION_PLAN } from '../testing/connections.ts'
import { sampleTask } from '../testing/samples.ts'
import type { Answers } from '../testing/scriptedBridge.ts'
import { test } from '../testing/test.ts'

/** Types as a text expander does: one letter after the other, and nothing else has its turn in between. */
const typeAtOnce = (field: Locator, text: string) =>
  field.evaluate(
    (element: HTMLElement, letters) => {
      element.focus()
      for (const letter of letters) document.execCommand('insertText', false, letter)
    },
    [...text],
  )

/** Keeps drafts as the application does, for one page after another. */
function keeper(): Answers & { readonly kept: () => Drafts } {
  const kept = new Map<string, unknown>()
  return {
    kept: () => Object.fromEntries(kept),
    listDrafts: start => Object.fromEntries([...kept].filter(([place]) => place.startsWith(start))),
    keepDraft: (place, draft) => {
      if (draft === null) kept.delete(place)
      else kept.set(place, draft)
    },
  }
}

test('what was begun waits through other pages and the end of this one, and ends when it is sent', async ({
  open,
}) => {
  const { kept, ...answers } = keeper()
  const { page, go, bridge } = await open({
    answers: {
      ...answers,
      answerClarification: id => sampleTask({ id }),
    },
  })
  const box = (name: string) => page.getByRole('textbox', { name, exact: true })
  await box('What should Velmora do?').fill('List the invoices of')
  await go({ view: 'needs' })
  await box('Your answer').fill('The blue')
  await go({ view: 'council' })
  await box('Question for the council').fill('Which of them')
  await go({ view: 'schedules' })
  await page.getByRole('button', { name: 'New schedule' }).click()
  await box('Name').fill('Every morning')
  await page.getByRole('radio', { name: 'Run once when back' }).check({ force: true })
  await expect.poll(() => Object.keys(kept()).length).toBe(4)

  await page.reload()
  await page.locator('html[data-screens-fetched="1"]').waitFor({ state: 'attached' })
  expect(await box('What should Velmora do?').inputValue()).toBe('List the invoices of')
  await go({ view: 'council' })
  expect(await box('Question for the council').inputValue()).toBe('Which of them')
  await go({ view: 'schedules' })
  expect(await box('Name').inputValue()).toBe('Every morning')
  expect(await page.getByRole('radio', { name: 'Run once when back' }).isChecked()).toBe(true)
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await go({ view: 'needs' })
  expect(await box('Your answer').inputValue()).toBe('The blue')
  await page.getByRole('button', { name: 'Answer', exact: true }).click()
  await expect.poll(() => Object.keys(kept())).toEqual(['box/home', 'box/council'])
  expect(bridge.callsOf('answerClarification')).toHaveLength(1)
})

test('what the application could read only later still comes, unless the user writes there', async ({
  open,
}) => {
  const { kept, ...answers } = keeper()
  const { page, go, send } = await open({ answers })
  const field = page.getByRole('textbox', { name: 'What should Velmora do?' })
  await send({ type: 'draft.found', place: 'box/home', draft: 'Begun yesterday' })
  expect(await field.inputValue()).toBe('Begun yesterday')
  await expect.poll(kept).toEqual({ 'box/home': 'Begun yesterday' })
  await go({ view: 'council' })
  await page.getByRole('textbox', { name: 'Question for the council' }).fill('New')
  await send({ type: 'draft.found', place: 'box/council', draft: 'Old' })
  expect(await page.getByRole('textbox', { name: 'Question for the council' }).inputValue()).toBe('New')
})

test('a connection that is being set up waits, without its token', async ({ open }) => {
  const { kept, ...answers } = keeper()
  const { page, go } = await open({
    answers: { ...answers, listConnections: () => [], planConnection: () => NOTION_PLAN },
    route: { view: 'connections' },
  })
  await page.getByRole('button', { name: 'Connect a service' }).click()
  await page.keyboard.type('notion')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Set up' }).first().click()
  await page.getByLabel('Name', { exact: true }).fill('My notes')
  await page.getByLabel('Token', { exact: true }).fill('ntn_0123456789012345678901')
  await go({ view: 'home' })
  await go({ view: 'connections' })
  expect(await page.getByLabel('Name', { exact: true }).inputValue()).toBe('My notes')
  await expect.poll(() => JSON.stringify(kept())).toContain('My notes')
  expect(JSON.stringify(kept())).not.toContain('ntn_')
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await expect.poll(kept).toEqual({})
})

test('a specialist’s form comes back as it was left', async ({ open }) => {
  const { kept: _, ...answers } = keeper()
  const listAgents = () => [VELMORA, sampleAgent('researcher', 'Researcher')]
  const { page, go } = await open({ answers: { ...answers, listAgents }, route: { view: 'agents' } })
  const instructions = page.getByRole('textbox', { name: 'Instructions' })
  await page.locator('[data-agent=researcher]').getByRole('button', { name: 'Edit' }).click()
  await instructions.fill('Only papers of this year.')
  await page.getByRole('textbox', { name: /^Websites/ }).fill('example.com')
  await go({ view: 'home' })
  await go({ view: 'agents' })
  expect(await instructions.inputValue()).toBe('Only papers of this year.')
  expect(await page.getByRole('textbox', { name: /^Websites/ }).inputValue()).toBe('example.com')
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.locator('[data-agent=researcher]').getByRole('button', { name: 'Edit' }).click()
  expect(await instructions.inputValue()).not.toBe('Only papers of this year.')
})

const ADDRESS =
  'Possible values are shown in the second column, and those that are gone in the last one. '.repeat(3)

test('every letter arrives that comes at once', async ({ open }) => {
  const project = new CodeProject({ 'src/a.ts': 'one\n' })
  const { page, go } = await open({ answers: project.answers })
  for (const [view, name] of [
    ['home', 'What should Velmora do?'],
    ['needs', 'Your answer'],
    ['council', 'Question for the council'],
    ['code', 'Message'],
  ] as const) {
    await go({ view })
    const box = page.getByRole('textbox', { name, exact: true })
    await typeAtOnce(box, ADDRESS)
    expect(await box.inputValue()).toBe(ADDRESS)
  }
})
