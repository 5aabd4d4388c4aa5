/** Many an icon is a word that a font draws: "format_bold", and "expand_more" for an arrow. */
const ICON = /^[a-z\d]+(?:_[a-z\d]+)+$/
/** They say nothing that the text beside them doesn't. Others may: "delete_forever". */
const SIGNS = wordsThatBegin('expand|unfold|chevron|arrow|keyboard_arrow|check|radio_button|account|format')

const BOX = /^(?:check_box|radio_button)(?!\p{L})/u

/** Whether pressing a name ticks the box that it begins with. */
export function hasDrawnBox(name: string): boolean {
  return BOX.test(name)
}

/** Whether a text is only an icon. */
export function isIconName(text: string): boolean {
  return ICON.test(text)
}

/** A name without such icons. */
export function withoutDrawnSigns(name: string): string {
  return name.replace(SIGNS, '').trim()
}

function wordsThatBegin(starts: string): RegExp {
  return new RegExp(`(?<![\\p{L}\\p{N}_])(?:${starts})_[a-z_]+`, 'gu')
}
