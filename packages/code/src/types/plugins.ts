export type PluginCategory =
  'Formatters' | 'Linters' | 'Testing' | 'Languages' | 'AI' | 'Themes' | 'Git' | 'Deploy' | 'Tools'

export interface PluginCommand {
  readonly id: string
  readonly title: string
  /** For the shell, in the project's folder; {file} and {dir} stand for the file in the editor. */
  readonly command: string
  /** Only built-in plug-ins say so. */
  readonly kind?: 'format' | 'lint' | 'test' | 'run' | 'other'
}

export interface CodePlugin {
  readonly id: string
  readonly name: string
  readonly publisher: string
  readonly description: string
  readonly category: PluginCategory
  /** A name of the interface's icons. */
  readonly icon: string
  readonly commands: readonly PluginCommand[]
  /** The command that runs when a matching file is saved. */
  readonly onSave: string | null
  readonly theme: EditorTheme | null
  /** What the assistant is told while the plug-in is on. */
  readonly aiRules: string | null
}

/** The themes that plug-ins bring; without one, the editor has its own. */
export type EditorTheme = 'midnight' | 'ember' | 'paper'

export interface PluginView extends CodePlugin {
  readonly enabled: boolean
  /** It was on, and stays off until the user has agreed to what it would run now. */
  readonly waits: boolean
  readonly builtIn: boolean
  /** Where a plug-in of the user's own lies. */
  readonly folder: string | null
}
