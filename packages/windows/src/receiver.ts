import type { HelperWindow } from './records.ts'

/** What takes typed keys, as far as the helper has told. */
export type Receiver = Pick<HelperWindow, 'processName' | 'className' | 'focusClass'>

const SHELL =
  /^(?:cmd|powershell(?:_ise)?|pwsh|wt|windowsterminal|openconsole|conhost|bash|wsl|ubuntu.*|git-bash|mintty|putty|alacritty|wezterm-gui|conemu(?:64)?|hyper|pyw?|python[\d.]*|node)(?:\.exe)?$/i
const SHELL_CLASS = /^(?:ConsoleWindowClass|CASCADIA_HOSTING_WINDOW_CLASS|mintty|PuTTY|VirtualConsoleClass)$/i

/** Whether what is typed there are commands. */
export function isShell({ processName = '', className }: Receiver): boolean {
  return SHELL.test(processName) || SHELL_CLASS.test(className)
}

/** The main windows of Notepad, WordPad, Word, Excel, Notepad++ and LibreOffice; their dialogs have other classes. */
const EDITOR_CLASS = /^(?:Notepad|WordPadClass|WORDPADTOP|OpusApp|XLMAIN|Notepad\+\+|SALFRAME)$/

/** Whether a window is for writing, so that Enter begins a new line in it. */
export function isEditor({ className }: Receiver): boolean {
  return EDITOR_CLASS.test(className)
}

const TEXT_CLASSES: ReadonlySet<string> = new Set([
  'richeditd2dpt',
  'edit',
  'richedit50w',
  'richedit20w',
  'richedit60w',
])

export function isTextClass(className: string): boolean {
  return TEXT_CLASSES.has(className.toLowerCase())
}

/** Whether keys write where they go, and press nothing. */
export function takesText(receiver: Receiver): boolean {
  return isEditor(receiver) || isTextClass(receiver.focusClass ?? '')
}
