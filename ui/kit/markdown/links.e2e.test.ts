import { expect } from 'vitest'
import { isFocused } from '../../testing/browser.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { sampleTask } from '../../testing/samples.ts'
import { said, taskDetail } from '../../testing/taskDetails.ts'
import { test } from '../../testing/test.ts'

const ADDRESS = 'https://a.example/b?c=d'

test('a link tells where it leads before anything opens, and a copy of the text keeps the address', async ({
  open,
}) => {
  const detail = taskDetail(sampleTask(), [
    said(`First.\n\nSee [the manual](${ADDRESS}) or ${ADDRESS}. [Run](javascript:a)`),
  ])
  const { page, bridge } = await open({
    answers: {
      getTaskDetail: () => detail,
      openWebPage() {
        throw new Error('No browser was found.')
      },
    },
    route: { view: 'task', taskId: detail.task.id },
  })
  const link = page.getByRole('link', { name: 'the manual' })
  await link.focus()
  await page.keyboard.press('Enter')
  const menu = page.getByRole('menu', { name: `Link to ${ADDRESS}` })
  await menu.getByText(ADDRESS).waitFor()
  expect(await lookAt(page, 'answer-link')).toEqual([])
  expect(bridge.callsOf('openWebPage')).toEqual([])
  await page.keyboard.press('Escape')
  expect(await link.evaluate(isFocused)).toBe(true)
  await link.click()
  await page.keyboard.press('Enter')
  await page.getByText('Your browser didn’t open.').waitFor()
  expect(bridge.callsOf('openWebPage')).toEqual([[ADDRESS]])

  const copied = await page.evaluate(() => {
    const text = document.querySelector('.markdown')
    if (!text) throw new Error('There is no answer.')
    document.getSelection()?.selectAllChildren(text)
    const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true })
    text.dispatchEvent(event)
    return ['plain', 'html'].map(kind => event.clipboardData?.getData(`text/${kind}`))
  })
  expect(copied[0]).toContain(`First.\n\nSee the manual (${ADDRESS})`)
  expect(copied[0]).toContain(`or ${ADDRESS}. Run (javascript:a)`)
  expect(copied[1]).toContain(`href="${ADDRESS}"`)
  expect(copied[1]).not.toContain('href="javascript')
})
