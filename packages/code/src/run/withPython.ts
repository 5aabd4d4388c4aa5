import { isWindows, programOnPath } from '@velmora/ground'

/** Many systems have Python only as `python3`. */
export async function withPython(command: string): Promise<string> {
  if (isWindows() || !/^python\s/.test(command)) return command
  if ((await programOnPath('python')) || !(await programOnPath('python3'))) return command
  return command.replace('python', 'python3')
}
