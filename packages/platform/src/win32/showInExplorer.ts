import { spawn } from 'node:child_process'
import { join } from 'node:path'

/** Opens the folder of a file in the Explorer, with the file marked. */
export function showInExplorer(path: string): Promise<void> {
  const explorer = join(process.env.WINDIR || 'C:\\Windows', 'explorer.exe')
  return new Promise((resolve, reject) => {
    // It wants its argument quoted in its own way. No path of Windows has a quotation mark.
    const program = spawn(explorer, [`/select,"${path.replaceAll('"', '')}"`], {
      windowsVerbatimArguments: true,
      detached: true,
      stdio: 'ignore',
    })
    program.on('error', reject)
    program.on('spawn', () => resolve())
    program.unref()
  })
}
