import type { OpenedThing } from '../session/OpenedThing.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isSaidBy } from '../session/rowText.ts'
import { factsOfPage } from './factsOfPage.ts'
import { namedByLink } from './namedByLink.ts'
import { nameOfOpened, underneath } from './nameOfOpened.ts'
import type { Scene } from './Scene.ts'
import { soughtAbove } from './soughtAbove.ts'
import { thingInPath } from './thingInPath.ts'

export interface PageName {
  readonly whole: string
  /** What it belongs to. */
  readonly above: string
  /** What it is about, as its own facts or what opened it tell. */
  readonly opened: string
  /** The path above the page names it. */
  readonly isInPath: boolean
}

/** What a page is called, below what it belongs to: "Order 7 · Mia Wolf » Edit". A dialog has a name of its own. */
export function nameOfPage(scene: Scene): PageName {
  const { asked, reading, part, title } = scene
  const { openedThing } = asked
  const opened = factsOfPage(reading, title) || holderOfPage(openedThing, title, reading)
  if (part.kind === 'dialog') return { whole: underneath('', title), above: '', opened, isInPath: false }
  const path = thingInPath(title, reading)
  // "Edit" in a row may open its form below the path of the whole list.
  const isBelowPath = opened !== '' && !isSaidBy(opened, path) && !isSaidBy(path, opened)
  const above = isBelowPath
    ? [path, opened].filter(Boolean).join(' » ')
    : path || opened || soughtAbove(scene)
  return { whole: underneath(above, title), above, opened, isInPath: path !== '' }
}

/** What a page was opened for, and what that belongs to. */
function holderOfPage(openedThing: OpenedThing | undefined, title: string, reading: PageReading): string {
  const thing = openedThing ? nameOfOpened(openedThing, title) : ''
  const holder = namedByLink(reading)
  return isSaidBy(`${thing} ${title}`, holder) ? thing : [holder, thing].filter(Boolean).join(' » ')
}
