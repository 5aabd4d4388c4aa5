/** Markup that is safe to show. Only the tag below makes it. */
export class Markup {
  readonly text: string

  constructor(text: string) {
    this.text = text
  }
}

type Part = string | number | false | null | Markup | readonly Markup[]

/** Texts inside become text on the page, whatever they contain. */
export function html(strings: TemplateStringsArray, ...parts: readonly Part[]): Markup {
  return new Markup(String.raw({ raw: strings }, ...parts.map(show)))
}

function show(part: Part): string {
  if (part === false || part === null) return ''
  if (part instanceof Markup) return part.text
  if (typeof part === 'object') return part.map(one => one.text).join('')
  return String(part).replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)
}
