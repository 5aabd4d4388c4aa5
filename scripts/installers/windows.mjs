import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { run } from '../commands.mjs'
import { kilobytesIn, makeApplication, updateSource, version, write } from './application.mjs'
import { windowsIcon } from './icons.mjs'

// Imported, its types would let all sources use what only pages have.
const { Data, NtExecutable, NtExecutableResource, Resource } = createRequire(import.meta.url)('resedit')

const WITHOUT_CONSOLE = 2
const ENGLISH = 1033
const UNICODE = 1200

export async function makeWindowsInstaller(work, out, { signer, sign }) {
  const output = join(out, `Velmora-Setup-${version}.exe`)
  const application = await makeWindowsApplication(work)
  sign(application.program)
  makeInstaller({ ...application, version, output, signer })
  sign(output)
  return [output]
}

/** Gives the folder to install, its program, and the file with its icon. */
export async function makeWindowsApplication(work) {
  const source = join(work, 'Velmora')
  const program = join(source, 'Velmora.exe')
  const icon = join(work, 'velmora.ico')
  makeApplication(source, 'win32-x64', program)
  write(icon, await windowsIcon())
  makeOurs(program, icon)
  return { source, program, icon }
}

/** Windows shows a program by its own icon and name, and opens a console for each that asks for one. */
function makeOurs(program, icon) {
  const exe = NtExecutable.from(readFileSync(program), { ignoreCert: true })
  exe.newHeader.optionalHeader.subsystem = WITHOUT_CONSOLE
  const resources = NtExecutableResource.from(exe)
  const [oldIcon] = Resource.IconGroupEntry.fromEntries(resources.entries)
  const { icons } = Data.IconFile.from(readFileSync(icon))
  Resource.IconGroupEntry.replaceIconsForResource(
    resources.entries,
    oldIcon?.id ?? 1,
    oldIcon?.lang ?? ENGLISH,
    icons.map(({ data }) => data),
  )
  const [about] = Resource.VersionInfo.fromEntries(resources.entries)
  const names = ['ProductName', 'FileDescription', 'InternalName', 'CompanyName', 'LegalCopyright']
  about.setStringValues(
    { lang: ENGLISH, codepage: UNICODE },
    { ...Object.fromEntries(names.map(name => [name, 'Velmora'])), OriginalFilename: 'Velmora.exe' },
  )
  about.setFileVersion(numbersOf(version), ENGLISH)
  about.setProductVersion(numbersOf(version), ENGLISH)
  about.outputToResourceEntries(resources.entries)
  resources.outputResource(exe)
  writeFileSync(program, Buffer.from(exe.generate()))
}

/** Windows knows no "beta.1". */
function numbersOf(version) {
  return version.replace(/-.*/, '')
}

/** Packs a folder into an installer. The program that signs is for the one that uninstalls, which is made on the way. */
export function makeInstaller({ source, icon, version, output, signer = '', compression = 'lzma' }) {
  const given = {
    SOURCE: source,
    ICON: icon,
    VERSION: version,
    NUMBERS: numbersOf(version),
    UPDATE_SOURCE: updateSource,
    OUTPUT: output,
    COMPRESSION: compression,
    KILOBYTES: kilobytesIn(source),
    ...(signer && { SIGNER: signer }),
  }
  const script = fileURLToPath(new URL('windows.nsi', import.meta.url))
  const definitions = Object.entries(given).map(([name, value]) => `-D${name}=${value}`)
  run('makensis', ['-V2', ...definitions, script])
}
