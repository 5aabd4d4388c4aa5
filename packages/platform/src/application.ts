import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The application that this code is part of. */
export interface Application {
  readonly folder: string
  readonly version: string
  /** False in a checkout, which has the sources beside the build. */
  readonly installed: boolean
}

export function findApplication(from = dirname(fileURLToPath(import.meta.url))): Application {
  const file = join(from, 'package.json')
  const description = existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : {}
  if (description.name === 'velmora')
    return { folder: from, version: description.version, installed: !existsSync(join(from, 'src', 'main')) }
  const above = dirname(from)
  if (above === from) throw new Error('The files of Velmora are incomplete. Install it again.')
  return findApplication(above)
}
