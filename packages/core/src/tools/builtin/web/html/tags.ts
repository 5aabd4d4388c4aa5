// How the reader of pages treats the elements.

/** Never hold anything. */
export const VOID = tags('area base br col embed hr img input link meta source track wbr')

/** What they hold isn't markup of the page, and isn't text for a reader. */
export const RAW = tags('script style noscript template svg math iframe textarea select canvas object')

/** A start tag ends the current element when that is one of these. */
export const AUTO_CLOSE: ReadonlyMap<string, readonly string[]> = new Map([
  ['p', ['p']],
  ['li', ['li']],
  ['dt', ['dt', 'dd']],
  ['dd', ['dt', 'dd']],
  ['tr', ['tr']],
  ['td', ['td', 'th']],
  ['th', ['td', 'th']],
  ['option', ['option']],
])

/** Their start tags end a paragraph. */
export const BLOCKS_CLOSE_P = tags(
  'div ul ol table h1 h2 h3 h4 h5 h6 pre blockquote section article header footer nav form figure hr',
)

/** Furniture of a page by their nature. */
export const BOILERPLATE = tags('nav footer aside form button dialog menu')

/** Written as blocks of their own. */
export const BLOCK_TAGS = tags(
  'p div section article main ul ol li table pre blockquote h1 h2 h3 h4 h5 h6 hr figure figcaption dl dt dd ' +
    'header footer nav aside form details summary body html center address',
)

function tags(names: string): ReadonlySet<string> {
  return new Set(names.split(' '))
}
