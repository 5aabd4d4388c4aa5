import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** What the installation on a Mac calls, for other systems. Archives are made with `tar`. */
export function macTools(folder: string): { readonly bin: string; readonly opened: string } {
  const bin = join(folder, 'mac-tools')
  /** Names each application that was opened. */
  const opened = join(folder, 'opened')
  mkdirSync(bin)
  const tools = {
    ditto: '[ "$1 $2" = "-x -k" ] && exec tar -x -f "$3" -C "$4"',
    xattr: 'exit 0',
    open: `echo "$1" >> '${opened}'`,
  }
  for (const [name, script] of Object.entries(tools))
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return { bin, opened }
}
