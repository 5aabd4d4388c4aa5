import { isRecord, recordsIn, textIn, textsIn } from '@velmora/ground'
import type { Backend } from '../types/index.ts'
import { FALLBACK_ORDER } from './backends.ts'

/** A build of llama.cpp on this computer. */
export interface InstalledRuntime {
  /** The release's tag and the back-end. */
  readonly id: string
  readonly build: string
  readonly backend: Backend
  readonly buildId: string
  readonly dir: string
  readonly serverPath: string
  readonly version: string | null
  readonly devices: readonly string[]
  readonly installedAt: string
  readonly checkedAt: string
}

/** A back-end that did not work here, with the release in which it didn't. */
export interface RuntimeFailure {
  readonly backend: Backend
  readonly build: string
  readonly reason: string
  readonly at: string
}

export interface RuntimeState {
  readonly v: 1
  readonly runtimes: readonly InstalledRuntime[]
  readonly active: string | null
  readonly failures: readonly RuntimeFailure[]
}

export function parseRuntimeState(content: unknown): RuntimeState | undefined {
  if (!isRecord(content) || content.v !== 1) return undefined
  return {
    v: 1,
    runtimes: recordsIn(content, 'runtimes').flatMap(parseRuntime),
    active: textIn(content, 'active') || null,
    failures: recordsIn(content, 'failures').flatMap(entry => {
      const backend = backendIn(entry)
      if (!backend) return []
      return [
        { backend, build: textIn(entry, 'build'), reason: textIn(entry, 'reason'), at: textIn(entry, 'at') },
      ]
    }),
  }
}

function parseRuntime(entry: Readonly<Record<string, unknown>>): InstalledRuntime[] {
  const backend = backendIn(entry)
  const serverPath = textIn(entry, 'serverPath')
  if (!backend || !serverPath) return []
  return [
    {
      id: textIn(entry, 'id'),
      build: textIn(entry, 'build'),
      backend,
      buildId: textIn(entry, 'buildId'),
      dir: textIn(entry, 'dir'),
      serverPath,
      version: textIn(entry, 'version') || null,
      devices: textsIn(entry, 'devices'),
      installedAt: textIn(entry, 'installedAt'),
      checkedAt: textIn(entry, 'checkedAt'),
    },
  ]
}

function backendIn(entry: Readonly<Record<string, unknown>>): Backend | undefined {
  return FALLBACK_ORDER.find(backend => backend === entry.backend)
}
