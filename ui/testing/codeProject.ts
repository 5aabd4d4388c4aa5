import type {
  CodeAnswer,
  CodeModelOption,
  CodeOperation,
  CodeOperations,
  FileEntry,
} from '../../src/shared/bridge/index.ts'
import type { Answers } from './scriptedBridge.ts'

type Handlers = {
  readonly [Name in CodeOperation]?: (
    ...input: Parameters<CodeOperations[Name]>
  ) => CodeAnswer<Name> | Promise<CodeAnswer<Name>>
}

export const LOCAL_MODEL: CodeModelOption = {
  key: 'local:qwen2.5-coder-7b:q4_k_m',
  label: 'Qwen2.5 Coder 7B',
  source: 'local',
  available: true,
  running: true,
  coding: true,
  uncensored: false,
  reason: null,
  sizeBytes: 4_700_000_000,
}

export const CLAUDE: CodeModelOption = {
  ...LOCAL_MODEL,
  key: 'anthropic:claude-sonnet-5-5',
  label: 'Claude Sonnet 5.5',
  source: 'anthropic',
  coding: false,
  sizeBytes: null,
}

/** An open project in memory, behind the page's one request for code. */
export class CodeProject {
  /** The files on the "disk", by path. */
  readonly files: Map<string, string>
  readonly #more: Handlers

  /** `more` adds answers, or takes the place of the project's own. */
  constructor(files: Readonly<Record<string, string>> = FERRY_TIMES, more: Handlers = {}) {
    this.files = new Map(Object.entries(files))
    this.#more = more
  }

  get answers(): Answers {
    const handlers: Handlers = { ...this.#own(), ...this.#more }
    return {
      code: async (operation, ...input) => {
        const handle = handlers[operation] as ((...given: unknown[]) => never) | undefined
        if (!handle) throw new Error(`No answer is scripted for ${operation}.`)
        return handle(...input)
      },
    }
  }

  #own(): Handlers {
    const { files } = this
    return {
      state: () => ({ root: '/home/ada/ferry-times', name: 'ferry-times', recents: [], git: true }),
      closeFolder: () => ({ root: null, name: null, recents: [], git: false }),
      models: () => [LOCAL_MODEL, CLAUDE],
      plugins: () => [],
      tasks: () => [],
      files: () => ({ files: [...files.keys()].sort(), truncated: false }),
      list: ({ dir }) => this.#list(dir),
      locate: ({ path }) => ({ path }),
      read: ({ path }) => {
        const content = files.get(path)
        if (content === undefined) throw new Error(`${path} does not exist.`)
        return {
          path,
          content,
          binary: false,
          tooLarge: false,
          size: content.length,
          mtime: 0,
          version: content,
        }
      },
      isGone: ({ path }) => !files.has(path),
      reviewed: () => null,
      write: ({ path, content, replaces }) => {
        const present = files.get(path)
        if (replaces !== undefined && present !== (replaces ?? undefined) && present !== content)
          return { present: present ?? null }
        files.set(path, content)
        return { mtime: 0, ranOnSave: null, version: content }
      },
      create: ({ path, kind }) => {
        if (kind === 'file') files.set(path, '')
        return { path, kind, name: path.slice(path.lastIndexOf('/') + 1), size: 0 }
      },
      bin: ({ path }) => files.delete(path),
      remove: ({ path }) => {
        files.delete(path)
        return null
      },
      complete: () => ({ text: '' }),
      git: () => ({ branch: 'main', ahead: 0, behind: 0, changes: [] }),
    }
  }

  #list(dir: string): readonly FileEntry[] {
    const start = dir ? `${dir}/` : ''
    const names = new Map<string, boolean>()
    for (const path of this.files.keys()) {
      if (!path.startsWith(start)) continue
      const [name = '', ...rest] = path.slice(start.length).split('/')
      names.set(name, rest.length > 0)
    }
    return [...names]
      .sort(([a, aIsFolder], [b, bIsFolder]) => Number(bIsFolder) - Number(aIsFolder) || a.localeCompare(b))
      .map(([name, isFolder]) => ({
        name,
        path: start + name,
        kind: isFolder ? 'dir' : 'file',
        size: isFolder ? null : 0,
      }))
  }
}

const FARE = `import { isNight } from './night.ts'

const BASE = 2.4
const PER_ZONE = 1.1
const NIGHT = 1.25

export interface Trip {
  readonly zones: number
  readonly departs: string
}

/** What one crossing costs, in euros. */
export function fare({ zones, departs }: Trip): number {
  const price = BASE + PER_ZONE * zones
  return isNight(departs) ? price * NIGHT : price
}

export function dayTicket(trips: readonly Trip[]): number {
  const total = trips.reduce((sum, trip) => sum + fare(trip), 0)
  return Math.min(total, 3 * fare(trips[0]))
}
`

const NIGHT = `import { minutes } from './time.ts'

export function isNight(at: string): boolean {
  return minutes(at) >= 23 * 60
}
`

export const FERRY_TIMES: Readonly<Record<string, string>> = {
  'data/stops.csv': 'id,name\n1,Harbour\n',
  'node_modules/.package-lock.json': '{}\n',
  'src/fare.ts': FARE,
  'src/night.ts': NIGHT,
  'src/server.ts': "import { createServer } from 'node:http'\n",
  'src/stops.ts': 'export const STOPS = []\n',
  'src/time.ts': 'export const minutes = (at: string) => Number(at.slice(0, 2)) * 60 + Number(at.slice(3))\n',
  'test/fare.test.ts': "import { fare } from '../src/fare.ts'\n",
  'test/stops.test.ts': "import { STOPS } from '../src/stops.ts'\n",
  '.gitignore': 'node_modules\n',
  'package-lock.json': '{}\n',
  'package.json': '{ "name": "ferry-times" }\n',
  'README.md': '# Ferry times\n',
  'tsconfig.json': '{}\n',
}
