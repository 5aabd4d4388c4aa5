/** Such editors keep their text themselves. Their fields hold only a part of it, if any. */
export const CODE_EDITOR = '.ace_editor, .CodeMirror, .cm-editor, .monaco-editor'

/** One of them takes what is typed in a field without a size, and outlines refer to nothing that has none. */
export const SIZELESS_ENTRY = '.native-edit-context'

/** Of their lines, they show only those that are in sight. */
export const CODE_LINE = '.ace_line, .CodeMirror-code pre, .cm-line:not(:has(.cm-placeholder)), .view-line'
