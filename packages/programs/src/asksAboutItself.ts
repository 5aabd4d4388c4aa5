/** Whether a program is only asked for its version or its help: then it runs nothing else, and changes nothing. */
export function asksAboutItself(program: string, args: readonly string[]): boolean {
  const [question = '', ...others] = args
  if (others.length > 0) return false
  // Python takes "-v" for another thing, and git opens a reader for its help.
  if (program === 'node') return /^(?:-[vh]|--version|--help)$/.test(question)
  if (program === 'git') return /^(?:-v|--version)$/.test(question)
  return /^(?:-[Vh]|--version|--help)$/.test(question)
}
