import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'

// Imported, its types would let all sources use what only pages have.
const { NtExecutable, NtExecutableResource, Resource } = createRequire(import.meta.url)('resedit')

/** Which version of Velmora an installer brings, by what it says itself; undefined when it is none of ours. */
export function installerVersion(file) {
  return file.endsWith('.zip') ? inArchive(file) : inProgram(file)
}

function inProgram(file) {
  const exe = NtExecutable.from(readFileSync(file), { ignoreCert: true })
  const [about] = Resource.VersionInfo.fromEntries(NtExecutableResource.from(exe).entries)
  const texts = about?.getAllLanguagesForStringValues().map(language => about.getStringValues(language)) ?? []
  return texts.find(({ ProductName }) => ProductName === 'Velmora')?.ProductVersion
}

function inArchive(file) {
  const about = execFileSync('unzip', ['-p', file, 'Velmora.app/Contents/Info.plist'], { encoding: 'utf8' })
  return /<key>CFBundleShortVersionString<\/key>\s*<string>([^<]*)</.exec(about)?.[1]
}
