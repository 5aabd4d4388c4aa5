import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { LoginItem } from '../platform.ts'
import { entryName, type LoginOptions } from '../system/loginItem.ts'

/** Starts the program at login through a file in the folder where macOS looks for the user's launch agents. */
export function createLaunchAgent({ command, settings, folder }: LoginOptions): LoginItem {
  const label = () => `app.${entryName(settings())}`
  const file = () => join(folder, `${label()}.plist`)
  return {
    get() {
      const on = existsSync(file())
      return { on, willStart: on }
    },
    set(on, args) {
      if (!on) return rmSync(file(), { force: true })
      mkdirSync(folder, { recursive: true })
      writeFileSync(file(), propertyList(label(), [...command, ...args], settings()))
    },
  }
}

function propertyList(
  label: string,
  command: readonly string[],
  settings: Readonly<Record<string, string>>,
): string {
  const variables = Object.entries(settings).flatMap(([name, value]) => [element('key', name), text(value)])
  return `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
<key>Label</key>${text(label)}
<key>ProgramArguments</key><array>${command.map(text).join('')}</array>
<key>EnvironmentVariables</key><dict>${variables.join('')}</dict>
<key>RunAtLoad</key><true/>
<key>ProcessType</key><string>Interactive</string>
</dict>
</plist>
`
}

function text(value: string): string {
  return element('string', value)
}

function element(name: string, value: string): string {
  return `<${name}>${value.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</${name}>`
}
