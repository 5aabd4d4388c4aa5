import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import type { Publication } from './Publication.ts'
import { type NewRelease, publishRelease } from './publishRelease.ts'
import { createSigningKey } from './SigningKey.ts'

test('nothing is published that no installed Velmora would take', async () => {
  const [key, other] = [await createSigningKey('ours'), await createSigningKey('other')]
  const out = temporaryFolder()
  const installer = join(temporaryFolder(), 'setup.exe')
  writeFileSync(installer, Buffer.alloc(2 ** 20))
  const publish = (version: string, rest: Partial<NewRelease> = {}, where: Partial<Publication> = {}) =>
    publishRelease(
      { version, notes: [], minimumFrom: '0.1.0', installers: { 'win32-x64': installer }, ...rest },
      { out, origin: 'https://host.example', channel: 'stable', key, trusted: [key], ...where },
    )
  await expect(publish('0.2.0', {}, { trusted: [other] })).rejects.toThrow('a key this app does not trust')
  await expect(publish('0.2.0-beta.1')).rejects.toThrow('A prerelease cannot be on the stable channel.')
  await expect(publish('0.2.0', { notes: [''] })).rejects.toThrow('malformed')
  expect(readdirSync(out)).toEqual([])
  await publish('0.2.0')
  await expect(publish('0.1.9')).rejects.toThrow('0.2.0 is announced already')
  expect(readdirSync(join(out, 'releases'))).toEqual(['0.2.0'])
})
