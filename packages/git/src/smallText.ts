import { stat } from 'node:fs/promises'
import { ifPresent, readOrdinary } from '@velmora/ground'

/** As much as git itself takes from the files in which a repository says where it is. */
const MAX_BYTES = 1_048_576

/** The text of one of a repository's own files, or nothing when there is none. Fails with what can't be such a file. */
export async function smallText(file: string): Promise<string | undefined> {
  const status = await ifPresent(stat(file))
  if (!status) return undefined
  if (!status.isFile() || status.size > MAX_BYTES)
    throw new Error(`"${file}" is no file that git would read.`)
  return (await readOrdinary(file)).toString()
}

/** The one path that a file names. Its name may end with blanks. */
export function pathInText(text: string): string {
  let end = text.length
  while (/[\r\n]/.test(text.charAt(end - 1))) end--
  return text.slice(0, end)
}
