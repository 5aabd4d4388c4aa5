import { expect, test } from 'vitest'
import { browse } from '../testing/browse.ts'

test('leads to the end of a list that draws only the rows in sight', async () => {
  const list = `<div id=list style="height: 300px; overflow: auto"><div style="height: 750px; position: relative"></div></div>
    <p>All sums in euros</p>
    <script>
      const draw = () => {
        const first = Math.floor(list.scrollTop / 30)
        const rows = Array.from({ length: Math.min(11, 25 - first) }, (_, row) => first + row)
        list.firstChild.innerHTML = rows.map(row =>
          '<div style="position: absolute; height: 30px; top: ' + row * 30 + 'px">Booking ' + (row + 1) + '</div>').join('')
      }
      list.onscroll = draw
      draw()
    </script>`
  const { step, opens, reads } = await browse({}, { '/bookings': () => ['Bookings', list] })
  await opens('/bookings')
  const seen = new Set<string>()
  for (let steps = 0; steps < 10; steps++) {
    const text = await reads()
    for (const [booking] of text.matchAll(/Booking \d+/g)) seen.add(booking)
    const [, ref] = /hover over (\w+) for the next ones/.exec(text) ?? []
    if (!ref) break
    expect(await step('hover', { ref })).toMatchObject({ ok: true })
  }
  expect(seen.size).toBe(25)
  expect(await reads()).toMatch(
    /# A list shows only the rows in sight: hover over \w+ for those before them, then/,
  )
})
