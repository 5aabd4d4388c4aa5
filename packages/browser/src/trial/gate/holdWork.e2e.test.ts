import { expect, test } from 'vitest'
import { browse } from '../../testing/browse.ts'

/** Keeps its notes in the browser, where only a worker writes them down. */
const NOTES = `<button onclick="say('notes')">Shelf</button> <button onclick="say('zap', { to: 'Milk' })">Zap</button>
  <output></output>
  <script>
    const code = \`
      const opening = indexedDB.open('notes', 1)
      opening.onupgradeneeded = () => opening.result.createObjectStore('notes')
      const opened = new Promise(resolve => { opening.onsuccess = () => resolve(opening.result) })
      onmessage = async ({ data }) => {
        const notes = (await opened).transaction('notes', 'readwrite').objectStore('notes')
        if (data.name === 'zap') notes.put(data.args.to, 1)
        const asked = notes.get(1)
        asked.onsuccess = () => postMessage(asked.result ?? 'none')
      }\`
    const worker = new Worker(URL.createObjectURL(new Blob([code])))
    const say = (name, args = {}) => worker.postMessage({ name, args })
    worker.onmessage = ({ data }) => { document.querySelector('output').textContent = 'Note: ' + data }
    say('start')
  </script>`

test('asks before a worker of the page keeps something, and not where it only reads', async () => {
  const { step, opens, reads, ref } = await browse({}, { '/notes': () => ['Notes', NOTES] })
  await opens('/notes')
  await expect.poll(reads).toContain('Note: none')
  expect(await step('click', { ref: ref('button "Shelf"') })).toMatchObject({ ok: true })

  const zap = async () => (await step('click', { ref: ref('- button "Zap"') })).again()
  await zap()
  // Whoever goes on without an answer has none.
  expect(await reads()).toContain('Note: none')
  expect(await (await zap()).approve()).toMatchObject({ ok: true })
  await expect.poll(reads).toContain('Note: Milk')
})
