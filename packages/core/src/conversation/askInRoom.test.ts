import { expect, it } from 'vitest'
import { askInRoom, type Counted } from './askInRoom.ts'

const CONTEXT = 16_384
const BESIDES = 6_000
const TABLE = 19_000
/** Of the table, so many characters make a token. */
const DENSITY = 1.3

/** Asks about a table that a model counts by itself, and gives the tokens of each request that was made. */
async function askAbout(answer: (tokens: number) => Counted, besides = BESIDES) {
  const talk = {
    size: TABLE,
    makeRoom(room: number) {
      this.size = Math.min(this.size, room)
    },
  }
  const asked: number[] = []
  const model = {
    isTooLong: () => true,
    roomTakenBy: () => ({ tokens: asked.at(-1) ?? 0, context: CONTEXT }),
  }
  const last = await askInRoom(
    talk,
    TABLE,
    model,
    besides,
  )(async () => {
    const tokens = besides + talk.size / DENSITY
    asked.push(tokens)
    return answer(tokens)
  })
  return { asked, last }
}

it('leaves an answer its room at once after a refusal that tells how long the request was', async () => {
  const { asked } = await askAbout(tokens => {
    if (tokens > CONTEXT) throw new Error('too long')
    return {}
  })
  expect(asked).toHaveLength(2)
  expect(asked[1]).toBeLessThanOrEqual((CONTEXT * 3) / 4)
})

it('asks again with more room where that was all that an answer lacked', async () => {
  const { asked, last } = await askAbout(tokens => {
    return { roomTaken: { tokens, context: CONTEXT, cutAnswer: tokens + 4_096 > CONTEXT } }
  })
  expect([asked.length, last.roomTaken?.cutAnswer]).toEqual([2, false])
})

it('shares what is left between conversation and answer where the tools take up most of the room', async () => {
  const besides = 13_000
  const { asked } = await askAbout(tokens => {
    if (tokens > CONTEXT) throw new Error('too long')
    return {}
  }, besides)
  expect(asked[1]).toBeCloseTo((besides + CONTEXT) / 2)
})
