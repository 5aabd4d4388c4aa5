import { mkdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRecord, parseRecord, writeFileAtomic } from '@velmora/ground'

type Preferences = Readonly<Record<string, unknown>>

/** Changes some of the browser's own settings, before it starts. */
export async function setPreferences(profileDir: string, changed: Preferences): Promise<void> {
  const file = join(profileDir, 'Default', 'Preferences')
  const known: Preferences = parseRecord(await readFile(file, 'utf8').catch(() => '')) ?? {}
  const merged = Object.entries(changed).map(([name, value]) => {
    const before = known[name]
    return [name, isRecord(value) && isRecord(before) ? { ...before, ...value } : value]
  })
  await mkdir(dirname(file), { recursive: true })
  await writeFileAtomic(file, JSON.stringify({ ...known, ...Object.fromEntries(merged) }))
}
