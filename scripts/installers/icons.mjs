import { join } from 'node:path'
import { IconIcns, IconIco } from '@shockpkg/icon-encoder'
import { runnerImport } from 'vite'
import { root } from '../commands.mjs'

/** @type {{ module: typeof import('../../src/main/desktop/iconArt.ts') }} */
const { module } = await runnerImport(join(root, 'src/main/desktop/iconArt.ts'), {
  configFile: false,
  logLevel: 'error',
})

/** The application's icon as a PNG file. */
export const icon = size => module.render(size, module.appMark(size))

export async function windowsIcon() {
  const file = new IconIco()
  for (const size of [16, 24, 32, 48, 64, 256]) await file.addFromPng(icon(size), null, false)
  return file.encode()
}

export async function macIcon() {
  const file = new IconIcns()
  const kinds = { 128: ['ic07'], 256: ['ic08', 'ic13'], 512: ['ic09', 'ic14'], 1024: ['ic10'] }
  for (const [size, types] of Object.entries(kinds)) await file.addFromPng(icon(Number(size)), types, true)
  return file.encode()
}
