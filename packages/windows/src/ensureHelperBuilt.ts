import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isWindows } from '@velmora/ground'

/** It ships with the application, in a folder beside the one with the program. */
export const HELPER_SOURCE = fileURLToPath(new URL('../helper/VelmoraDesktopHelper.cs', import.meta.url))

const builds = new Map<string, Promise<string>>()

/**
 * Gives the path once the desktop helper stands there and is not older than its source. Whoever asks while it is being
 * built waits for the same build.
 */
export function ensureHelperBuilt(outputPath: string, sourcePath = HELPER_SOURCE): Promise<string> {
  const building = builds.get(outputPath)
  if (building) return building
  const build = buildHelper(outputPath, sourcePath).finally(() => builds.delete(outputPath))
  builds.set(outputPath, build)
  return build
}

async function buildHelper(outputPath: string, sourcePath: string): Promise<string> {
  if (!isWindows()) throw new Error('The desktop helper is Windows-only.')
  if (existsSync(outputPath) && isCurrent(outputPath, sourcePath)) return outputPath
  const compiler = compilerPath()
  if (!existsSync(compiler)) throw new Error(`The .NET Framework C# compiler was not found at ${compiler}.`)
  mkdirSync(dirname(outputPath), { recursive: true })
  const { code, output } = await compile(compiler, [
    '/nologo',
    '/target:exe',
    '/platform:x64',
    '/optimize+',
    `/out:${outputPath}`,
    '/r:System.dll',
    '/r:System.Drawing.dll',
    '/r:System.Web.Extensions.dll',
    ...['UIAutomationClient.dll', 'UIAutomationTypes.dll', 'WindowsBase.dll'].map(
      name => `/r:${join(frameworkDir(), 'WPF', name)}`,
    ),
    sourcePath,
  ])
  if (code !== 0 || !existsSync(outputPath))
    throw new Error(`Building the desktop helper failed:\n${output.trim()}`)
  writeFileSync(digestFile(outputPath), digestOfFile(sourcePath))
  return outputPath
}

/** An installer may keep the times of its files, so that the source of another version looks old: its text counts, too. */
function isCurrent(outputPath: string, sourcePath: string): boolean {
  if (statSync(outputPath).mtimeMs < statSync(sourcePath).mtimeMs) return false
  const noted = digestFile(outputPath)
  return !existsSync(noted) || readFileSync(noted, 'utf8') === digestOfFile(sourcePath)
}

function digestFile(outputPath: string): string {
  return `${outputPath}.source`
}

function digestOfFile(path: string): string {
  return createHash('sha256').update(readFileSync(path)).digest('hex')
}

export function frameworkDir(): string {
  return join(process.env.WINDIR || 'C:\\Windows', 'Microsoft.NET', 'Framework64', 'v4.0.30319')
}

export function compilerPath(): string {
  return join(frameworkDir(), 'csc.exe')
}

function compile(
  compiler: string,
  args: readonly string[],
): Promise<{ readonly code: number | null; readonly output: string }> {
  return new Promise((resolve, reject) => {
    const child = spawn(compiler, args, { windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'] })
    let output = ''
    for (const stream of [child.stdout, child.stderr])
      stream.setEncoding('utf8').on('data', (text: string) => {
        output += text
      })
    child.on('error', reject)
    child.on('close', code => resolve({ code, output }))
  })
}
