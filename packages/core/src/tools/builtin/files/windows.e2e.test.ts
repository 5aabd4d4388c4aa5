import { fileURLToPath } from 'node:url'
import { describe, expect, test } from 'vitest'
import { hasWine, startWindows } from '../../../../../../test/support/wine.ts'

describe.skipIf(!hasWine)('on Windows, under Wine', () => {
  test('the file tools take the paths of Windows, and wait for who holds a file', async () => {
    const windows = await startWindows()
    try {
      const entry = fileURLToPath(new URL('../../../testing/filesOnWindows.ts', import.meta.url))
      const program = await windows.runNode(entry)
      expect(await program.ended).toBe('')
      expect(Object.fromEntries(program.lines().map(line => JSON.parse(line)))).toEqual({
        create: 'Wrote ~\\note.txt (7 bytes).',
        'other spelling': 'Grüße',
        stream: 'Refused: alternate data streams ("name:stream") are not allowed.',
        device: 'Refused: "con.txt" is a reserved device name.',
        outside: expect.stringContaining('is outside the folders this task may use.'),
        append: 'Appended to ~\\log (14 bytes).',
        log: '\uFEFFeins\nzwei ü',
        held: 'Wrote ~\\note.txt (5 bytes).',
        program: { ok: true, file: expect.stringMatching(/system32\\cmd\.exe$/i) },
      })
    } finally {
      await windows.stop()
    }
  })
})
