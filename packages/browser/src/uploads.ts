import { randomUUID } from 'node:crypto'
import { copyFile, mkdir, realpath, rm, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { isAbsolutePath, isPathWithin, safeResolve } from '@velmora/core'
import type { ToolInput } from '@velmora/core/tools'
import { isWindows, plainLine, textsIn } from '@velmora/ground'

export type StagedUploads =
  { readonly ok: true; readonly copies: readonly string[] } | { readonly ok: false; readonly message: string }

const MAX_UPLOAD_BYTES = 100 * 1_024 * 1_024

/** The files that a call names, as the file tools take their paths. */
export function uploadPaths(input: ToolInput): readonly string[] {
  return textsIn(input, 'paths').map(safeResolve)
}

/** Holds the copies until the browser stops. */
export function stagingDir(outputDir: string): string {
  return join(outputDir, 'uploads')
}

/** Copies files to where the browser may read them: it sees nothing else of the disk. */
export async function stageUploads(
  files: readonly string[],
  stagingRoot: string,
  forbidden: readonly string[],
): Promise<StagedUploads> {
  const batch = join(stagingRoot, randomUUID())
  // A forbidden folder may itself be reached through a link.
  const real = await Promise.all(forbidden.map(folder => realpath(folder).catch(() => folder)))
  const copies: string[] = []
  try {
    for (const [index, file] of files.entries()) {
      copies.push(await stage(file, join(batch, String(index)), [...forbidden, ...real]))
    }
    return { ok: true, copies }
  } catch (error) {
    await rm(batch, { recursive: true, force: true }).catch(() => {})
    if (error instanceof Refused) return { ok: false, message: error.message }
    return { ok: false, message: 'The files could not be copied for the browser.' }
  }
}

/** Why a path may not be uploaded, if so. */
export function checkUploadPath(file: string, forbidden: readonly string[]): string | undefined {
  if (!isAbsolutePath(file)) return `"${file}" is not an absolute path.`
  if (isWindows() && /^[\\/]{2}/.test(file)) {
    return 'Files on network shares or device paths cannot be uploaded.'
  }
  if (isWindows() && file.includes(':', 2)) return `"${file}" is not a plain file path.`
  if (forbidden.some(folder => isPathWithin(file, folder))) {
    return "Files from the operator browser's own profile cannot be uploaded."
  }
  return undefined
}

async function stage(file: string, folder: string, forbidden: readonly string[]): Promise<string> {
  refuseIf(checkUploadPath(file, forbidden))
  const real = await realpath(file).catch(() => undefined)
  if (real === undefined) throw new Refused(`The file ${file} does not exist or cannot be read.`)
  refuseIf(checkUploadPath(real, forbidden))
  const status = await stat(real)
  if (!status.isFile()) throw new Refused(`${file} is not a file.`)
  if (status.size > MAX_UPLOAD_BYTES) {
    throw new Refused(`${basename(file)} is larger than 100 MB, the upload limit.`)
  }
  const copy = join(folder, basename(real))
  await mkdir(folder, { recursive: true })
  await copyFile(real, copy)
  return copy
}

function refuseIf(reason: string | undefined): void {
  if (reason) throw new Refused(reason)
}

/** Its message may quote a file's name, and the model reads it as Velmora's own words. */
class Refused extends Error {
  constructor(message: string) {
    super(plainLine(message))
  }
}
