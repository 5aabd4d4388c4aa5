import type { PageElement } from './inPage.ts'

/**
 * What a page's code calls the pictures on a button that says nothing: "ClearIcon", "trash" for a class "fa-trash" beside "fa", or
 * "bin" for "bin.svg". Then what it calls the boxes that hold that button and nothing else, such as a cell "cleared". Runs in the page, and gets there as its own source text.
 */
export function iconsIn(button: PageElement): string {
  if (/\S/.test(button.textContent)) return ''
  const parts = [...button.querySelectorAll('*')]
  const names = (parts.length > 0 ? parts : [button]).flatMap(part => {
    const told = ['data-icon', 'data-testid', 'href', 'xlink:href', 'src'].map(
      name => part.getAttribute(name) ?? '',
    )
    const [icon = '', id = '', ...files] = told
    const classes = (part.getAttribute('class') ?? '').split(/\s+/)
    const kinds = classes.filter(name => name && classes.some(other => other.startsWith(`${name}-`)))
    return [
      icon,
      /icon/i.test(id) ? id : '',
      ...files.map(
        file => /([\w-]+)(?:\.\w+)?(?:\?.*)?$/.exec(file.startsWith('data:') ? '' : file)?.[1] ?? '',
      ),
      ...kinds.flatMap(kind =>
        classes.flatMap(name => (name.startsWith(`${kind}-`) ? name.slice(kind.length + 1) : [])),
      ),
    ]
  })
  const boxes: string[] = []
  for (let box = button.parentElement; box?.childElementCount === 1; box = box.parentElement) {
    if (/\S/.test(box.textContent)) break
    boxes.push(box.getAttribute('data-testid') ?? '')
  }
  return [...names, ...boxes].filter(Boolean).join(' ')
}
