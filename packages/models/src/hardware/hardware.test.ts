import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { describe, expect, test } from 'vitest'
import { detectHardware } from './detectHardware.ts'
import { execProbe, type ProbeResult } from './execProbe.ts'
import {
  bytesOf,
  nvidiaDriverFromWindows,
  parseNvidiaSmi,
  parseWindowsGpus,
  vendorOf,
} from './graphicsCards.ts'

const RTX = {
  name: 'NVIDIA GeForce RTX 4090',
  vendor: 'nvidia',
  vramBytes: 25_757_220_864,
  driverVersion: '581.57',
}
const ADAPTERS = JSON.stringify({
  reg: [
    { name: 'AMD Radeon(TM) Graphics', qw: 0, mem: [0, 0, 0, 128], dev: 'PCI\\VEN_1002&DEV_164E&REV_C1' },
    { name: 'NVIDIA GeForce RTX 4090', qw: 25_757_220_864, dev: 'PCI\\VEN_10DE&DEV_2684' },
  ],
  cim: [
    { name: 'NVIDIA GeForce RTX 4090', pnp: 'PCI\\VEN_10DE&DEV_2684&SUBSYS_1', ver: '31.0.15.3623' },
    { name: 'AMD Radeon(TM) Graphics', pnp: 'PCI\\VEN_1002&DEV_164E&SUBSYS_2', ver: '32.0.1' },
    { name: 'Parsec Display', pnp: 'ROOT\\DISPLAY\\0000', ver: '1' },
    { name: 'Microsoft Basic Display Adapter', pnp: '', ver: '10' },
  ],
})
const AMD = { name: 'AMD Radeon(TM) Graphics', vendor: 'amd', vramBytes: 2 ** 31, driverVersion: '32.0.1' }

describe('What this computer has', () => {
  const gives = (stdout: string): ProbeResult => ({ ok: true, stdout, stderr: '' })
  const missing: ProbeResult = { ok: false, stdout: '', stderr: '', error: 'ENOENT' }
  const read = (platform: string, smi: ProbeResult, adapters = missing) =>
    detectHardware({
      platform,
      arch: 'arm64',
      run: async program => (program.startsWith('nvidia-smi') ? smi : adapters),
      folder: '/nowhere',
    })

  test('A card of NVIDIA counts once, with the figures of its own tool where it is', async () => {
    const smi = gives('NVIDIA GeForce RTX 4090, 24564, 581.57\r\n\r\n')
    expect(await read('win32', smi, gives(`\n${ADAPTERS}\n`))).toMatchObject({
      verified: true,
      gpus: [RTX, AMD],
      notes: [
        'nvidia-smi: 1 GPU(s)',
        'display adapters: NVIDIA GeForce RTX 4090, AMD Radeon(TM) Graphics',
        'free disk space unknown',
      ],
    })
    const { gpus, notes } = await read('win32', missing, gives(ADAPTERS))
    expect(gpus).toEqual([{ ...RTX, driverVersion: '536.23' }, AMD])
    expect(notes).toContain('nvidia-smi not available (ENOENT)')
  })

  test('On Linux the kernel tells of the cards that NVIDIA’s tool doesn’t know', async () => {
    const cards = temporaryFolder()
    const device = (card: string, slot: string, files: Readonly<Record<string, string>>) => {
      for (const [path, content] of Object.entries(files)) {
        const file = join(cards, 'devices', slot, path)
        mkdirSync(dirname(file), { recursive: true })
        writeFileSync(file, `${content}\n`)
      }
      mkdirSync(join(cards, card))
      symlinkSync(join(cards, 'devices', slot), join(cards, card, 'device'))
    }
    device('card0', '0000:00:02.0', { vendor: '0x8086' })
    device('card1', '0000:03:00.0', { vendor: '0x1002', mem_info_vram_total: '17163091968' })
    device('card2', '0000:04:00.0', { vendor: '0x8086', 'tile0/physical_vram_size_bytes': '12884901888' })
    device('card3', '0000:05:00.0', { vendor: '0x10de' })
    device('card4', '0000:06:00.0', { vendor: '0x1af4' })
    mkdirSync(join(cards, 'card1-HDMI-A-1'))
    const lspci = [
      '0000:00:00.0 "Host bridge" "Intel Corporation" "Host Bridge"',
      '0000:03:00.0 "VGA compatible controller" "AMD [AMD/ATI]" "Navi 21 [Radeon RX 6800]" -rc3 "Sapphire" "X"',
    ].join('\n')
    const { gpus } = await detectHardware({
      platform: 'linux',
      arch: 'x64',
      run: async program => gives(program === 'lspci' ? lspci : 'NVIDIA RTX A2000, 6138, 580.65.06\n'),
      cards,
    })
    expect(gpus).toEqual([
      { name: 'NVIDIA RTX A2000', vendor: 'nvidia', vramBytes: 6138 * 2 ** 20, driverVersion: '580.65.06' },
      { name: 'Intel graphics card', vendor: 'intel', vramBytes: null },
      { name: 'Radeon RX 6800', vendor: 'amd', vramBytes: 17_163_091_968 },
      { name: 'Intel graphics card', vendor: 'intel', vramBytes: 12 * 2 ** 30 },
    ])
  })

  test('A Mac has one graphics card, without memory of its own', async () => {
    const { gpus, verified } = await read('darwin', missing)
    expect(gpus).toEqual([{ name: 'Apple GPU', vendor: 'apple', vramBytes: null }])
    expect(verified).toBe(false)
  })
})

test('Odd lines of the graphics tools are understood or left out', () => {
  expect(parseNvidiaSmi('Tesla K80, [N/A], \nonly, two\n, 1, 2\n')).toEqual([
    { name: 'Tesla K80', vendor: 'nvidia', vramBytes: null },
  ])
  expect(parseWindowsGpus('Get-CimInstance : not found')).toEqual([])
  // PowerShell writes a list of one without its brackets.
  expect(parseWindowsGpus('{"cim":{"name":"Intel Arc","pnp":"pci\\\\ven_8086"}}')).toEqual([
    { name: 'Intel Arc', vendor: 'intel', vramBytes: null },
  ])
  expect([bytesOf('4096'), bytesOf('many'), bytesOf([0, 0]), bytesOf(-1)]).toEqual([4096, null, null, null])
  expect([vendorOf('ATI Rage'), vendorOf('Matrox')]).toEqual(['amd', 'other'])
  expect([nvidiaDriverFromWindows('32.0.15.8157'), nvidiaDriverFromWindows('7.1')]).toEqual(['581.57', '7.1'])
})

test.for<[string, string, number, Partial<ProbeResult>]>([
  [
    'what it wrote',
    'process.stdout.write("out"); process.stderr.write("err")',
    60_000,
    { ok: true, stdout: 'out', stderr: 'err' },
  ],
  ['its exit status', 'process.exit(3)', 60_000, { ok: false, error: '3' }],
  ['that it ran out of time', 'setInterval(() => {}, 9)', 300, { ok: false, error: 'it took too long' }],
])('A short program gives %s', async ([, script, timeoutMs, result]) => {
  expect(await execProbe(process.execPath, ['-e', script], timeoutMs)).toMatchObject(result)
})

test('A missing program is no failure of the asking', async () => {
  expect(await execProbe('velmora-no-such-program', [], 1000)).toMatchObject({ ok: false, error: 'ENOENT' })
})
