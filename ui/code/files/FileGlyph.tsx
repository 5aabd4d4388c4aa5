/** A small mark that tells files apart by the ending of their names. */
export function FileGlyph({ name }: { readonly name: string }) {
  const ending = name.includes('.') ? name.slice(name.lastIndexOf('.') + 1).toLowerCase() : ''
  return (
    <span className="file-glyph" data-tone={FILE_TONES[ending] ?? 'grey'} aria-hidden>
      {ending.slice(0, 3) || '·'}
    </span>
  )
}

type FileTone = 'blue' | 'yellow' | 'green' | 'orange' | 'aqua' | 'violet' | 'red'

const FILE_TONES: Readonly<Record<string, FileTone>> = {
  ts: 'blue',
  tsx: 'blue',
  c: 'blue',
  cpp: 'blue',
  js: 'yellow',
  jsx: 'yellow',
  mjs: 'yellow',
  json: 'yellow',
  py: 'green',
  sh: 'green',
  rs: 'orange',
  html: 'orange',
  go: 'aqua',
  sql: 'aqua',
  css: 'violet',
  scss: 'violet',
  php: 'violet',
  java: 'red',
  yml: 'red',
  yaml: 'red',
}
