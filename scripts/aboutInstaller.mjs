import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

// Imported, its types would let all sources use what only pages have.
const { NtExecutable, NtExecutableResource, Resource } = createRequire(import.meta.url)('resedit')

/** The version of Velmora that an installer brings, and its updates' source, both by what it says itself. */
export function aboutInstaller(file) {
  return file.endsWith('.zip') ? inArchive(file) : inProgram(file)
}

function inProgram(file) {
  const exe = NtExecutable.from(readFileSync(file), { ignoreCert: true })
  const [about] = Resource.VersionInfo.fromEntries(NtExecutableResource.from(exe).entries)
  const texts = about?.getAllLanguagesForStringValues().map(language => about.getStringValues(language)) ?? []
  const ours = texts.find(({ ProductName }) => ProductName === 'Velmora')
  return { version: ours?.ProductVersion, updateSource: ours?.UpdateSource }
}

function inArchive(file) {
  const about = execFileSync('unzip', ['-p', file, 'Velmora.app/Contents/Info.plist'], { encoding: 'utf8' })
  const textOf = key => new RegExp(`<key>${key}</key>\\s*<string>([^<]*)<`).exec(about)?.[1]
  return { version: textOf('CFBundleShortVersionString'), updateSource: textOf('VelmoraUpdateSource') }
}
