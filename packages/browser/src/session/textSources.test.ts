import { expect, it } from 'vitest'
import { findSources, piecesOf } from './textSources.ts'

it('knows what a site told its page over an open connection, also when it looks again', async () => {
  const page = {
    requests: async () => [],
    frames: () => [],
    received: ['42["rows",[{"name":"Front door"}]]'],
  }
  const toldOf = async (text: string) => (await findSources(page, [text], piecesOf, () => [])).told
  expect(await toldOf('back door')).toEqual([])
  expect(await toldOf('front door')).toEqual(['front door'])
})

it('knows a text again that its page has written down with signs in code', () => {
  const shown = piecesOf("Lamps & town = 'Arnau'")
  expect(piecesOf('<b>Lamps &amp; town = &#039;Arnau&#039;</b>')).toEqual(shown)
})
