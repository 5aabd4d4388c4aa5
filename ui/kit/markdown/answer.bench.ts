import { median, type Report } from '../../../test/support/benchmark.ts'
import { openApp } from '../../testing/app.ts'
import { launchBrowser, preparePage } from '../../testing/browser.ts'
import { LOADED_AI } from '../../testing/models.ts'
import { buildPages } from '../../testing/pages.ts'
import { scriptClock } from '../../testing/scriptClock.ts'

const PIECES = 200
const LENGTHS = [1_000, 30_000]

const PART = `The **third** folder holds \`IMG_2026_12_24.jpg\` and 24 others; [the manual](https://example.com/a_b) says why.

1. Install what is missing, which takes a minute:

   \`\`\`sh
   npm install
   \`\`\`

2. Then look at the sizes.

| Folder | Size |
|:--|--:|
| Letters | 12 MB |

`

/** What the page takes for each few words of an answer while a model writes it. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  for (const length of LENGTHS) {
    const { page } = await preparePage(browser, pages, { realClock: true })
    const app = await openApp(page, {
      route: { view: 'models' },
      answers: { getAiStatus: () => LOADED_AI, tryModel: () => ({ chatId: 'try_1' }) },
    })
    await page.getByLabel('Try it').fill('Which folders are there?')
    await page.keyboard.press('Enter')
    const say = (content: string) => app.send({ type: 'ai.chat', chat: { t: 'delta', id: 'try_1', content } })
    await say(PART.repeat(length / PART.length))
    const scripts = await scriptClock(page)
    const costs: number[] = []
    for (const word of PART.repeat(3)
      .split(/(?<= )/)
      .slice(0, PIECES)) {
      const before = await scripts()
      await say(word)
      await page.waitForTimeout(30)
      costs.push((await scripts()) - before)
    }
    report({
      name: `scripts for a further word of an answer of ${length} characters`,
      value: `${median(costs).toFixed(1)} ms`,
      against: 'at most 4 ms',
    })
    await page.context().close()
  }
  await browser.close()
}
