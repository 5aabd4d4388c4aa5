import { readdir, readFile, realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { GpuInfo } from '../types/index.ts'
import type { RunProgram } from './execProbe.ts'
import { vendorOf } from './graphicsCards.ts'

/** Where the drivers of AMD and Intel tell how many bytes of its own a card has. */
const MEMORY_FILES = ['mem_info_vram_total', 'tile0/physical_vram_size_bytes']

/** The graphics cards in the kernel's list, without those of a virtual machine or a remote console. */
export async function linuxCards(
  run: RunProgram,
  timeoutMs: number,
  list = '/sys/class/drm',
): Promise<readonly GpuInfo[]> {
  // The others there are connectors, and the same cards once more.
  const entries = (await readdir(list).catch(() => [])).filter(name => /^card\d+$/.test(name)).sort()
  if (entries.length === 0) return []
  const names = parseLspci((await run('lspci', ['-D', '-mm'], timeoutMs)).stdout)
  const cards = entries.map(async entry => {
    const device = join(list, entry, 'device')
    const slot = basename(await realpath(device).catch(() => ''))
    const vendor = vendorOf('', (await read(device, 'vendor')).replace('0x', 'ven_'))
    const sizes = await Promise.all(MEMORY_FILES.map(async file => Number(await read(device, file))))
    const vramBytes = sizes.find(size => size > 0) ?? null
    return { name: names.get(slot) ?? `${VENDOR_NAMES[vendor]} graphics card`, vendor, vramBytes }
  })
  return (await Promise.all(cards)).filter(({ vendor }) => vendor !== 'other')
}

const VENDOR_NAMES: Readonly<Record<GpuInfo['vendor'], string>> = {
  nvidia: 'NVIDIA',
  amd: 'AMD',
  intel: 'Intel',
  apple: 'Apple',
  other: 'Unknown',
}

/** What is sold under which name, by the slot, from lines such as `0000:03:00.0 "VGA…" "AMD" "Navi 21 [Radeon RX 6800]"`. */
function parseLspci(output: string): ReadonlyMap<string, string> {
  return new Map(
    output.split('\n').flatMap(line => {
      const [slot = ''] = line.split(' ')
      const [, , device] = [...line.matchAll(/"([^"]*)"/g)].map(([, field = '']) => field)
      return device ? [[slot, /\[(.+)\]/.exec(device)?.[1] ?? device]] : []
    }),
  )
}

async function read(device: string, file: string): Promise<string> {
  return (await readFile(join(device, file), 'utf8').catch(() => '')).trim()
}
