import { createPlatform, type Platform } from '@velmora/platform'
import { launch } from '../start/launch.ts'

/** The page has its data and shows it. */
const READY = `new Promise(resolve => {
  const root = document.documentElement
  const look = () => root.dataset.appReady === '1' && document.querySelector('[data-nav], .gate main') && resolve()
  new MutationObserver(look).observe(root, { attributes: true, childList: true, subtree: true })
  look()
})`

/** The median of a request of the page, in milliseconds. */
const timeOf = (request: string) => `(async () => {
  const times = []
  for (let run = 0; run < 21; run++) {
    const start = performance.now()
    await velmora.${request}
    times.push(performance.now() - start)
  }
  return times.sort((a, b) => a - b)[10]
})()`

/** The whole application, as `main.ts` starts it. It prints the moment at which the page is ready, and ends. */
const system = createPlatform()
const platform: Platform = {
  ...system,
  createWindow(options) {
    const window = system.createWindow(options)
    const { page } = window
    page.on('loaded', async () => {
      await page.run(READY)
      const readyAt = Date.now()
      const listing = await page.run(timeOf('listTasks({ limit: 300 })'))
      const schedules = await page.run(timeOf('listSchedules()'))
      process.stdout.write(`${JSON.stringify({ readyAt, listing, schedules })}\n`)
      process.kill(process.pid, 'SIGTERM')
    })
    return window
  },
}
await launch(platform)
