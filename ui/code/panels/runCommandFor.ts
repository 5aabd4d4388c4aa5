/** The command that runs one file, if its kind of file can be run. */
export function runCommandFor(path: string, platform: string): string | null {
  const ending = path.slice(path.lastIndexOf('.')).toLowerCase()
  const program = PROGRAMS[ending]
  return program ? `${program} ${quote(path, platform)}` : null
}

const PROGRAMS: Readonly<Record<string, string>> = {
  '.py': 'python',
  '.js': 'node',
  '.mjs': 'node',
  '.cjs': 'node',
  '.ts': 'npx --yes tsx',
  '.mts': 'npx --yes tsx',
  '.go': 'go run',
  '.rb': 'ruby',
  '.php': 'php',
  '.sh': 'bash',
}

/** A downloaded file's name must be neither a command of the shell nor an option of the program. */
function quote(path: string, platform: string): string {
  const file = path.startsWith('-') ? `./${path}` : path
  return `"${platform === 'win32' ? file : file.replace(/["$`\\]/g, '\\$&')}"`
}
