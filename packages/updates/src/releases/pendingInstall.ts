import { existsSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifPresent, parseRecord, textIn, writeFileAtomic } from '@velmora/ground'

/** An installation under way, written down for the start that follows it. */
export interface PendingInstall {
  readonly from: string
  readonly to: string
  readonly installer: string
  readonly startedAt: number
}

/** How the last installation went. */
export type InstallOutcome =
  | { readonly kind: 'none' }
  | { readonly kind: 'updated'; readonly from: string; readonly to: string }
  | {
      readonly kind: 'not_installed'
      readonly from: string
      readonly to: string
      /** While it is still there. */
      readonly installer: string | null
    }

const fileIn = (folder: string) => join(folder, 'pending.json')

export async function notePendingInstall(folder: string, pending: PendingInstall): Promise<void> {
  await writeFileAtomic(fileIn(folder), JSON.stringify(pending))
}

export async function forgetPendingInstall(folder: string): Promise<void> {
  await rm(fileIn(folder), { force: true })
}

/** Tells it once. Of the installers, only one that did not install stays. */
export async function takeInstallOutcome(folder: string, running: string): Promise<InstallOutcome> {
  const text = await ifPresent(readFile(fileIn(folder), 'utf8'))
  if (text !== undefined) await forgetPendingInstall(folder)
  const outcome = outcomeOf(text, running)
  const kept = outcome.kind === 'not_installed' && outcome.installer ? dirname(outcome.installer) : undefined
  for (const entry of (await ifPresent(readdir(folder, { withFileTypes: true }))) ?? []) {
    const path = join(folder, entry.name)
    // An installer that still ends its work can't be removed; the next start does it.
    if (entry.isDirectory() && path !== kept) await rm(path, { recursive: true, force: true }).catch(() => {})
  }
  return outcome
}

function outcomeOf(text: string | undefined, running: string): InstallOutcome {
  const pending = parseRecord(text ?? '') ?? {}
  const [from, to, installer] = ['from', 'to', 'installer'].map(name => textIn(pending, name))
  if (!from || !to) return { kind: 'none' }
  if (to === running) return { kind: 'updated', from, to }
  return { kind: 'not_installed', from, to, installer: installer && existsSync(installer) ? installer : null }
}
