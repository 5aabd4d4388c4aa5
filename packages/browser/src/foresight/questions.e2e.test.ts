import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

// What the user reads before something is deleted, sent or bought, on pages as real programs have them.

test('goes on beside a window that the page opened, whatever the page asks', async () => {
  const { ask, step, opens, reads, ref } = await browse(
    {},
    {
      '/news': () => [
        'News',
        `<button onclick="window.open('/story')">Read the story</button>
       <button onclick="if (confirm('Really?\\n\\n- ' + Array.from('abcdefghij').join('\\n- '))) document.title = 'Gone'">Unsubscribe</button>`,
      ],
      '/story': () => ['A story', '<textarea aria-label="Letter"></textarea>'],
    },
  )
  await opens('/news')
  await reads()
  expect(await step('click', { ref: ref('Read the story') })).toMatchObject({ ok: true })
  await step('tabs', { action: 'select', index: 1 })
  await reads()
  await step('type', { ref: ref('Letter'), text: 'Dear Ann' })
  await step('tabs', { action: 'select', index: 0 })
  await reads()
  const begun = Date.now()
  const { approve } = await ask('click', { ref: ref('Unsubscribe') })
  expect(await approve()).toMatchObject({ ok: true })
  expect(Date.now() - begun).toBeLessThan(10_000)
  const { seen, reads: told } = await ask('handle_dialog', { accept: true })
  expect(seen.possible).toBe(true)
  expect(told[0]).toMatch(/^The page asks: Really\?\n\n- a\n.*- j$/s)
  expect(await step('handle_dialog', { accept: true })).toMatchObject({ ok: true, data: { title: 'Gone' } })
  await step('tabs', { action: 'select', index: 1 })
  expect(await reads()).toContain('Dear Ann')
})
