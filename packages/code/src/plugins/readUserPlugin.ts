import { join } from 'node:path'
import { ifPresent, messageOf, readOrdinary, textIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { InvalidInput } from '@velmora/ground/validate'
import type { CodePlugin, PluginCommand } from '../types/index.ts'

const MANIFEST = 'velmora-plugin.json'
const ID = /^[a-z0-9][a-z0-9-]{1,40}$/
const MAX_COMMANDS = 30
const MAX_COMMAND_LENGTH = 2_000

/** Reads the plug-in in a folder of the user's, or fails with a sentence that says what is wrong with it. */
export async function readUserPlugin(folder: string): Promise<CodePlugin> {
  const content = await readManifest(folder)
  const manifest = isRecord(content) ? content : {}
  const id = String(manifest.id ?? '')
  if (!ID.test(id)) throw new InvalidInput('The plugin id must be lower-case letters, numbers and dashes.')
  const listed: readonly unknown[] = Array.isArray(manifest.commands) ? manifest.commands : []
  const commands = listed.slice(0, MAX_COMMANDS).flatMap(readCommand)
  return {
    id: `user-${id}`,
    name: String(manifest.name ?? id).slice(0, 60),
    publisher: String(manifest.publisher ?? 'You').slice(0, 60),
    description: String(manifest.description ?? '').slice(0, 300),
    category: 'Tools',
    icon: 'puzzle',
    commands,
    onSave: commands.find(command => command.id === manifest.onSave)?.id ?? null,
    theme: null,
    aiRules: textIn(manifest, 'aiRules').slice(0, 2_000) || null,
  }
}

async function readManifest(folder: string): Promise<unknown> {
  try {
    const text = await ifPresent(readOrdinary(join(folder, MANIFEST)))
    if (text !== undefined) return JSON.parse(text.toString())
  } catch (error) {
    throw new InvalidInput(`${MANIFEST} could not be read: ${messageOf(error)}`)
  }
  throw new InvalidInput(`That folder has no ${MANIFEST}.`)
}

/** Nothing for a command that isn't whole. */
function readCommand(entry: unknown): PluginCommand[] {
  const { id, title, command } = isRecord(entry) ? entry : {}
  if (typeof id !== 'string' || typeof title !== 'string' || typeof command !== 'string') return []
  return command.length > MAX_COMMAND_LENGTH
    ? []
    : [{ id: id.slice(0, 40), title: title.slice(0, 80), command }]
}
