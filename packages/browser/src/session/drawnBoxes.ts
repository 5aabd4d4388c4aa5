/** Boxes that a page draws itself, and that don't say in the proper way whether they are ticked. */
export const DRAWN_BOX = ':is([role=checkbox], [role=radio], [role=switch]):not(input, [aria-checked])'

/** Those that show a tick, by their state in another member or by the name of their looks: "is-checked". */
export const TICKED_DRAWN_BOX = `${DRAWN_BOX}:is([aria-pressed=true], [aria-selected=true], [data-state=checked],
  [class~=checked i], ${['-', '_'].flatMap(sign => [`[class*="${sign}checked " i]`, `[class$="${sign}checked" i]`]).join(', ')})`
