import { replaceOnly } from '../types/index.ts'

/**
 * Replaces the one place where the old text stands, whatever its lines end in. Gives line feeds only. Fails with a
 * sentence for the model when it isn't just one place.
 */
export function editText(path: string, text: string, oldText: string, newText: string): string {
  const plain = (each: string) => each.replaceAll('\r\n', '\n')
  const edited = replaceOnly(plain(text), plain(oldText), plain(newText))
  if (typeof edited === 'string') return edited
  throw new Error(
    edited === 0
      ? `old_text was not found in ${path}. Read the file again and copy the text exactly.`
      : `old_text appears ${edited} times in ${path}; include more surrounding lines so it is unique.`,
  )
}
