/** A line that opens a fenced block, or closes it when nothing follows the fence. */
const FENCE = /^\s*(`{3,}|~{3,})\s*(\S*)/

/**
 * The code in a model's answer. Models like to put it into one fenced block, and a few words around that, also when
 * they are told not to. Any other answer is the code itself.
 */
export function fencedCode(answer: string): string {
  const lines = answer.split('\n')
  const blocks: string[] = []
  let begin = -1
  let depth = 0
  for (const [index, line] of lines.entries()) {
    const [, fence, info] = FENCE.exec(line) ?? []
    if (!fence) continue
    if (depth === 0) begin = index + 1
    // Code can hold fenced blocks of its own, such as a test of Markdown.
    depth += depth === 0 || info ? 1 : -1
    if (depth === 0) blocks.push(lines.slice(begin, index).join('\n'))
  }
  if (depth > 0) blocks.push(lines.slice(begin).join('\n'))
  const [only, ...others] = blocks
  return only !== undefined && others.length === 0 ? only : answer
}

/** In Markdown fences and the words around them are the text itself, unless one block of Markdown holds all of it. */
export function editedText(answer: string, path: string): string {
  if (!/\.(?:md|markdown|mdx)$/i.test(path)) return fencedCode(answer)
  const [, , whole = answer] = /^\s*(`{3,})(?:md|markdown|mdx)\s*\n([\s\S]*)\n\1\s*$/.exec(answer) ?? []
  return whole
}

/** Puts a text between fences that nothing in it can be taken for. */
export function fenced(text: string): string {
  const lengths = Array.from(text.matchAll(/^\s*(`{3,})/gm), ([, own = '']) => own.length)
  const fence = '`'.repeat(lengths.reduce((longest, length) => Math.max(longest, length), 2) + 1)
  return `${fence}\n${text}\n${fence}`
}
