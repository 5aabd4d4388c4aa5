import { createHash, randomBytes } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { type FileHost, startFileHost } from '@velmora/download/testing'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { sampleCatalogModel } from '../testing/catalog.ts'
import { ModelStore } from './ModelStore.ts'

const content = Buffer.concat([Buffer.from('GGUF'), randomBytes(2 ** 20 - 4)])
const digestOf = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')
const sha256 = digestOf(content)
let host: FileHost
let root: string

beforeEach(async () => {
  host = await startFileHost()
  onTestFinished(() => host.close())
  root = temporaryFolder()
})

/** A model whose file the host has. */
function model(id = 'tiny') {
  const variant = { id: 'q8_0', url: host.add(`/${id}`, content), sizeBytes: content.length, sha256 }
  const entry = sampleCatalogModel({ id, variants: [variant] })
  return [entry, entry.variants[0]] as const
}
const listed = () => JSON.parse(readFileSync(join(root, 'installed.json'), 'utf8'))
const fileIn = (folder: string) => join(folder, `${sha256}.gguf`)

describe('Installed files', () => {
  test('are shared by all who mean them, and go with the last', async () => {
    const store = await ModelStore.open({ root })
    await Promise.all([store.install(...model('one')), store.install(...model('two'))])
    await store.install(...model('three'))
    expect(host.requests).toHaveLength(1)
    expect(store.files()).toHaveLength(1)
    const file = `models/${sha256}.gguf`
    expect(listed()).toMatchObject({ v: 1, models: [{ file }, { file }, { modelId: 'three', file }] })

    store.markLoaded(sha256)
    await expect(store.remove('one', 'q8_0')).rejects.toMatchObject({ code: 'in_use' })
    store.markUnloaded(sha256)
    await store.remove('one', 'q8_0')
    await store.remove('two', 'q8_0')
    expect(existsSync(fileIn(join(root, 'models')))).toBe(true)
    await store.remove('three', 'q8_0')
    expect(existsSync(fileIn(join(root, 'models')))).toBe(false)
    await expect(store.remove('three', 'q8_0')).rejects.toThrow('three:q8_0 is not installed.')
  })

  test('that were changed are found out', async () => {
    const store = await ModelStore.open({ root })
    const { verifiedAt } = await store.install(...model())
    expect(await store.verify('tiny', 'q8_0')).toEqual({ ok: true, full: true })
    const file = fileIn(store.folder)
    writeFileSync(file, randomBytes(content.length))
    expect(await store.verify('tiny', 'q8_0')).toMatchObject({
      ok: false,
      reason: expect.stringMatching(/^sha256 mismatch \([0-9a-f]{12}…\)$/),
    })
    expect(Date.parse(store.get('tiny')?.verifiedAt ?? '')).toBeGreaterThanOrEqual(Date.parse(verifiedAt))
    writeFileSync(file, 'short')
    expect((await store.verify('tiny', 'q8_0')).reason).toBe(`the file has 5 bytes, expected ${2 ** 20}`)
    rmSync(file)
    expect((await store.verify('tiny', 'q8_0')).reason).toBe('the file is missing')
  })
})

describe('Opening again', () => {
  test.for<[string, (drive: string) => void]>([
    ['gone', () => {}],
    ['an empty place', drive => mkdirSync(drive)],
  ])(
    'keeps models whose drive is %s, writes nothing there, and finds them under another name',
    async ([, leave]) => {
      const drive = join(temporaryFolder(), 'drive')
      const store = await ModelStore.open({ root, folder: drive })
      await store.install(...model())
      const part = 'ab'.repeat(32)
      writeFileSync(store.partPath(part), 'begun')
      writeFileSync(`${store.partPath(part)}.json`, '{}')
      renameSync(drive, `${drive}-2`)
      leave(drive)
      const away = await ModelStore.open({ root, folder: drive })
      expect(away.repairs).toEqual([`tiny:q8_0: its folder ${drive} is not available; kept`])
      expect(away.folderProblem).toMatch(/^The models folder .* Plug the drive back in, or choose another/)
      const other = host.add('/other', randomBytes(9))
      const [entry, variant] = model('other')
      await expect(
        away.install(entry, { ...variant, url: other, sha256: 'cd'.repeat(32) }),
      ).rejects.toMatchObject({ code: 'folder' })
      expect(existsSync(join(drive, `${sha256}.gguf`))).toBe(false)

      expect(await away.filesOutside(`${drive}-2`)).toEqual([])
      await away.setFolder(`${drive}-2`)
      expect([away.folderProblem, listed().models]).toMatchObject([
        undefined,
        [{ file: fileIn(`${drive}-2`) }],
      ])
      expect(readFileSync(away.partPath(part), 'utf8')).toBe('begun')
    },
  )

  test('drops what is gone from a folder that is there', async () => {
    const store = await ModelStore.open({ root, folder: temporaryFolder() })
    await store.install(...model())
    const rest = Buffer.from('GGUF rest')
    const variant = { id: 'q8_0', url: host.add('/rest', rest), sizeBytes: 9, sha256: digestOf(rest) }
    const entry = sampleCatalogModel({ id: 'rest', variants: [variant] })
    await store.install(entry, entry.variants[0])
    rmSync(fileIn(store.folder))
    const { repairs } = await ModelStore.open({ root })
    expect(repairs).toEqual(['tiny:q8_0: file missing, entry dropped'])
    expect(listed().models).toMatchObject([{ modelId: 'rest' }])
  })

  test.for(['{"v":2,"models":[]}', '{"v":1,"models":[{"file":"../../x"}]}', 'half a li'])(
    'sets a list aside that it can’t read: %s',
    async text => {
      writeFileSync(join(root, 'installed.json'), text)
      const store = await ModelStore.open({ root })
      expect(store.list()).toEqual([])
      const [kept = ''] = readdirSync(root).filter(name => name.startsWith('installed.json.corrupt-'))
      expect(store.repairs).toEqual([`installed.json was unreadable and was moved to ${kept}`])
      expect(readFileSync(join(root, kept), 'utf8')).toBe(text)
    },
  )
})

describe('Moving', () => {
  test('takes files and unfinished downloads to another drive and back', async () => {
    // Memory is a drive of its own.
    const drive = mkdtempSync('/dev/shm/velmora-models-')
    onTestFinished(() => rmSync(drive, { recursive: true, force: true }))
    const store = await ModelStore.open({ root })
    await store.install(...model())
    const part = 'ab'.repeat(32)
    writeFileSync(store.partPath(part), 'begun')
    writeFileSync(`${store.partPath(part)}.json`, '{}')
    const seen: number[] = []
    await store.moveTo(drive, { onProgress: ({ done }) => seen.push(done) })
    expect(seen.at(-1)).toBe(content.length)
    expect(readdirSync(drive).sort()).toEqual(
      [`${part}.gguf.part`, `${part}.gguf.part.json`, `${sha256}.gguf`].sort(),
    )
    expect(readdirSync(join(root, 'models'))).toEqual([])
    expect(listed().models).toMatchObject([{ file: fileIn(drive) }])

    writeFileSync(join(drive, 'of another program.gguf.part'), 'begun')
    await store.moveTo(join(root, 'models'))
    expect(listed().models).toMatchObject([{ file: `models/${sha256}.gguf` }])
    expect(readFileSync(fileIn(store.folder)).equals(content)).toBe(true)
    expect(readdirSync(drive)).toEqual(['of another program.gguf.part'])
  })

  test('leaves no half copy when it is stopped, nor after a crash', async () => {
    const drive = mkdtempSync('/dev/shm/velmora-models-')
    onTestFinished(() => rmSync(drive, { recursive: true, force: true }))
    const store = await ModelStore.open({ root })
    await store.install(...model())
    const stop = new AbortController()
    const moved = store.moveTo(drive, { signal: stop.signal, onProgress: () => stop.abort() })
    await expect(moved).rejects.toMatchObject({ code: 'cancelled' })
    expect(readdirSync(drive)).toEqual([])
    expect(existsSync(fileIn(store.folder))).toBe(true)

    writeFileSync(join(store.folder, `${sha256}.gguf.moving`), 'half')
    writeFileSync(join(store.folder, "user's own.moving"), 'film')
    await ModelStore.open({ root })
    expect(readdirSync(store.folder).sort()).toEqual([`${sha256}.gguf`, "user's own.moving"])
  })

  test('keeps each file where the list says until the list says otherwise', async () => {
    const store = await ModelStore.open({ root })
    await store.install(...model())
    const target = join(root, '../elsewhere')
    onTestFinished(() => rmSync(target, { recursive: true, force: true }))
    // The list can't be written.
    rmSync(join(root, 'installed.json'))
    mkdirSync(join(root, 'installed.json/in the way'), { recursive: true })
    await expect(store.moveTo(target)).rejects.toThrow()
    expect(existsSync(fileIn(join(root, 'models')))).toBe(true)
  })

  test('leaves files alone that are there already by another way', async () => {
    const store = await ModelStore.open({ root })
    await store.install(...model())
    const link = join(temporaryFolder(), 'link')
    symlinkSync(store.folder, link)
    await store.moveTo(link)
    expect(readFileSync(store.pathOf(store.list()[0] ?? { file: '' })).equals(content)).toBe(true)
  })
})
