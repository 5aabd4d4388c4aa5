import { expect, it } from 'vitest'
import { parseAriaSnapshot } from '../session/ariaSnapshot.ts'
import { readingOf } from '../session/PageReading.ts'
import { classifyActivation } from './classifyActivation.ts'

type Link = readonly [name: string, url: string]

/** Links of public web programs that act as soon as they are followed. */
const ACTING: readonly Link[] = [
  ['Move “Hello world!” to the Trash', '/wp-admin/post.php?post=1&action=trash&_wpnonce=6817ac5ed4'],
  ['In den Papierkorb legen', '/wp-admin/comment.php?action=trashcomment&c=2&_wpnonce=e57031b327'],
  ['Activate Zwanzig', '/wp-admin/themes.php?action=activate&stylesheet=twentyx&_wpnonce=efef98b227'],
  ['Disable Task', '/admin/index.php?module=tools-tasks&action=disable&tid=2&my_post_key=a269c9a5441a'],
  ['5', '/ratethread.php?tid=1&rating=5&my_post_key=a4c7ede70c6e52abb753ca4aed00af1f'],
  ['revertir 2 ediciones', '/index.php?title=Autores&action=rollback&from=Admin&token=9c020100b697'],
  ["miniature d'album", '/picture.php?/1/category/1&action=set_as_representative'],
  ['Synchronisation Rapide', '/admin.php?page=site_update&site=1&quick_sync=1&pwg_token=2c0c245e3742'],
  ['Take', '/Ticket/Display.html?Action=Take&id=7'],
  ['×', '/?view=video&eid=5&deleteIndex=5'],
  ['Go on', '/quotes/approve/7'],
  ['Jetzt kostenpflichtig bestellen', '/kasse/3'],
  ['Choose as cover photo', '/album.php?_action=coverphoto&album_id=5&photo=7'],
  ['Close ticket', '/admin.php?action=edit&id=3&subaction=delete_ticket'],
  ['Delete client', '/clients/delete_client/7'],
  ['Retry', '/jobs/7/retry'],
  ['Update data', '/utilities.php?action=update_data&ids[]=5'],
  ['Update turba schema', '/admin/config/?app=turba&action=schema'],
  ['Build indices', '/admin/config/?app=horde&action=nosql_indices'],
  ['Mark this as your own contact', '/contact.php?source=local&key=8f21ac&action=mark_own'],
  ['Clear main cache', '/admin/clear-cache?type=main'],
  ['Complete', '/t/complete?task=pSHPRbhBZvzq4YXVwnQTZdA&url=view'],
  ['ZDF', '/vdradmin.pl?aktion=prog_switch&channel=3'],
  ['Good', '/reviewcom.php?msg_id=7&what=approve'],
  ['Flush Cache', '/HaCi.cgi?func=flushCache'],
  ['Shutdown the process', '/cmd.cgi?cmd_typ=14'],
  ['×', '/pages/delete/garden-party'],
  ['Cancel registration', '/events/7/cancel-registration'],
  ['1', '/index.php?route=/sql&sql_signature=4b9e7b2bf51b5b17&sql_query=DELETE+FROM+guests+WHERE+id+%3D+1'],
  ['Ota itselleni', '/?controller=TaskController&action=ota&task_id=7'],
]

/** Links of such programs, manuals and shops that only open something. */
const OPENING: readonly Link[] = [
  ['Pay the movers', '/issues/37'],
  ['37', '/issues/37'],
  ['Reset passwords of all interns', '/issues/32'],
  ['Buy local', '/2026/12/31/buy-local/'],
  ['31 December 2026', '/2026/12/31/buy-local/'],
  ['“Publish or perish: a lecture” (Edit)', '/wp-admin/post.php?post=10&action=edit'],
  ['6.2.2. インストールと削除', '/sect.apt-get.html#sect.apt.install'],
  ['Enviar un manuscrito', '/index.php?title=Enviar_un_manuscrito&diff=16&oldid=7'],
  ['Atom', '/projects.atom?key=43e0b5881abe1253eda2f9d2e3df6c5da9fe9015'],
  ['Log out', '/member.php?action=logout&logoutkey=5d41402abc4b2a76b9719d911017c592'],
  ['Join', '/join'],
  ['Reply', '/Ticket/Update.html?id=10&QuoteTransaction=109&Action=Respond'],
  ['Members', '/groups/7/members'],
  ['Tom Reed', '/admin/choir/booking/3/change/'],
  ['Tom Reeds', '/admin/choir/booking/4/change/'],
  ['Weekly', '/daily?week'],
  ['Old entries', '/index.cgi?action=hostSummary&host=laptop'],
  ['Linear Mode', '/showthread.php?mode=linear&tid=1&pid=1'],
  ['Last post', '/showthread.php?tid=7&action=lastpost'],
  ['Trash', '/mail/trash'],
  ['New order', '/index.php?action=new_order'],
  ['Unread', '/?_task=mail&_mbox=INBOX&_search=1'],
  ['Trash', '/?_task=mail&_mbox=Trash'],
  ['Red shoes', '/dp/B0CXYZ4711?pf_rd_r=K3B3DEMVV0WH6ZP5KZ0DAB12CD'],
  ['Robin', '/photo.php?_crumb=2&photo_id=1'],
  ['Tracks', '/track.php?_action=tracks'],
  ['autosync', '/help?cmd=autosync'],
  ['Debian', '/docs/install/debian'],
  ['f1.c', '/gitweb.cgi?p=garden.git;a=blob_plain;f=f1.c;h=0dfe2237f75ec601cb386fff673e6af435a0c633'],
  [
    '1',
    '/index.php?route=/sql&sql_signature=4b9e7b2bf51b5b17&sql_query=SELECT+%2A+FROM+guests+WHERE+id+%3D+1',
  ],
  ['Assignee', '/?controller=TaskListController&action=show&project_id=2&sort=assignee'],
]

/** The links that ask on a page with all of these. */
function asking(links: readonly Link[]): readonly string[] {
  const lines = links.map(
    ([name, url], index) =>
      `  - 'link ${JSON.stringify(name).replaceAll("'", "''")} [ref=e${index}]':\n    - /url: ${url}`,
  )
  const page = parseAriaSnapshot(['- main:', ...lines].join('\n'))
  const asks = (ref: string) => classifyActivation(page.get(ref), { kind: 'blank' }).cls !== 'input'
  return links.filter((_, index) => asks(`e${index}`)).map(([name]) => name)
}

/** Links of such programs that a word of their address makes look as if they acted. */
const BURNDOWN: Link = ['Burndown', '/?controller=AnalyticController&action=burndown&project_id=2']

it('asks about links that act, and about no others', () => {
  expect(ACTING.filter(link => asking([link]).length === 0)).toEqual([])
  expect(asking(OPENING)).toEqual([])
})

it('knows by the tokens of a page’s links which of them act', () => {
  const signOut: Link = ['Sign out', '/?controller=AuthController&action=logout&csrf_token=5d41402abc']
  const remove: Link = ['Remove', '/?controller=TaskController&action=remove&task_id=2']
  const pages = Array.from(
    { length: 12 },
    (_, index): Link => [`Page ${index}`, `/?controller=PageController&action=show&page_id=${index}`],
  )
  expect(asking([BURNDOWN, ...pages])).toEqual(['Burndown'])
  expect(asking([signOut, BURNDOWN, remove, ...pages])).toEqual(['Remove'])
  // Where few addresses tell an action, signing out with a token says nothing of the others.
  const elsewhere = pages.map(([name], index): Link => [name, `/page/${index}`])
  expect(asking([signOut, BURNDOWN, ...elsewhere])).toEqual(['Burndown'])
  const menu = Array.from(
    { length: 12 },
    (_, index): Link => [`Page ${index}`, `/?route=page${index}&user_token=5d41402abc`],
  )
  expect(asking(menu)).toEqual([])
})

it('takes no name for an action that one of its list is called by', () => {
  const columns = ['id', 'name', 'wage', 'active']
  const links = columns.map((name): Link => ['Change', `/change?table=staff&field=${name}&column=1`])
  expect(asking(links)).toEqual([])
  const quotes: readonly Link[] = [
    ['Edit', '/quotes/edit/7'],
    ['Zap', '/quotes/zap/7'],
  ]
  expect(asking(quotes)).toEqual(['Zap'])
})

it('knows titles by the number at the same action, and no states of one thing', () => {
  const at = (names: readonly string[], url: string) =>
    names.map((name, index): Link => [name, `${url}${index + 3}`])
  expect(asking(at(['Ben Okafor', 'Printers'], '/cmd.php?cmd=engine&entry='))).toEqual([])
  const states = ['In progress', 'Solved']
  expect(asking(at(states, '/ticket.php?action=state&ticket_id=7&state='))).toEqual(states)
})

it('knows by the page’s other links which of them act, in whatever language', () => {
  const pages: readonly (readonly Link[])[] = [
    // Beside "edit" for the same thing stands what else can be done with it.
    [
      ['Hyväksy', '/quotes/hyvaksy/7'],
      ['Edit', '/quotes/edit/7'],
    ],
    [
      ['Hyväksy', '/quotes.php?what=hyvaksy&quote=7'],
      ['Edit', '/quotes.php?what=edit&quote=7'],
    ],
  ]
  for (const page of pages) expect(asking(page)).toEqual(['Hyväksy'])
  expect(
    asking([
      ['Garden', '/quotes/garden/7'],
      ['Edit', '/plans/edit/7'],
    ]),
  ).toEqual([])
  const pagesByName = ['lake', 'garden'].flatMap((name): Link[] => [
    [name, `/pages/${name}`],
    ['Edit', `/pages/${name}/edit`],
    ['Poista', `/pages/${name}/poista`],
  ])
  expect(asking(pagesByName)).toEqual(['Poista', 'Poista'])
  // What each row offers under one name is no title.
  const rows: readonly (readonly Link[])[] = [
    [
      ['Poista “Garden”', '/x.php?action=poista&post=7'],
      ['Poista “Lake”', '/x.php?action=poista&post=8'],
    ],
    [
      ['Poista', '/x.php?action=poista&plugin=garden'],
      ['Poista', '/x.php?action=poista&plugin=lake'],
    ],
    [
      ['', '/x.php?action=poista&post=7'],
      ['', '/x.php?action=poista&post=8'],
    ],
  ]
  for (const row of rows) expect(asking(row)).toHaveLength(2)
  const toggles: readonly Link[] = [
    ['Käytä', '/x.php?action=vaihda&post=7'],
    ['Poista', '/x.php?action=vaihda&post=8'],
    ['Käytä', '/x.php?action=vaihda&post=9'],
  ]
  expect(asking(toggles)).toContain('Käytä')
})

it('takes several commands at one address for no titles', () => {
  const rows = ['Edit', 'Copy', 'Delete'].map((name): Link => [name, 'index.php'])
  expect(asking(rows)).toEqual(['Delete'])
})

it('learns nothing from what stands in most links of a page', () => {
  const at = (command: string): Link => [command, `/cmd.php?cmd=${command}&server_id=1`]
  expect(asking([at('monitor')])).toEqual(['monitor'])
  const menu = Array.from(
    { length: 12 },
    (_, index): Link => [`${index}`, `/cmd.php?cmd=entry&server_id=1&dn=${index}`],
  )
  expect(asking([at('monitor'), ...menu])).toEqual([])
  // The number of a ticket stands in most links of its page, and says what "Open it" opens.
  const ticket = Array.from(
    { length: 12 },
    (_, index): Link => [`${index}`, `/Ticket/Part${index}.html?id=7`],
  )
  const acts: readonly Link[] = [
    ['Open it', '/Ticket/Display.html?Status=open&SubmitTicket=1&id=7'],
    ['', '/Ticket/Display.html?Status=deleted&SubmitTicket=1&id=7'],
  ]
  expect(asking([...acts, ...ticket])).toEqual(acts.map(([name]) => name))
  const each = (url: string) => Array.from({ length: 12 }, (_, index): Link => ['×', `${url}&id=${index}`])
  for (const url of ['/?action=delete', '/?delete=1', '/?what=approve', '/?action=zap']) {
    expect(asking(each(url))).toHaveLength(12)
  }
})

it('sorts a table without a question', () => {
  const link = `link "Name" [ref=e1]:\n      - /url: /sql?order=name&sql_signature=0a43473c1a01d10c`
  const verdictIn = (cell: string, beside = '- cell') =>
    classifyActivation(parseAriaSnapshot(`- row:\n  - ${cell}:\n    - ${link}\n  ${beside}`).get('e1'), {
      kind: 'blank',
    }).cls
  expect(verdictIn('columnheader')).toBe('input')
  expect(verdictIn('cell')).toBe('communicate')
  expect(verdictIn('rowheader', '- columnheader "Id"\n  - cell')).toBe('input')
  expect(verdictIn('rowheader', '- columnheader "Id"\n  - cell "7"')).toBe('communicate')
  expect(verdictIn('rowheader')).toBe('communicate')
})

it('asks about a link by which the page’s code sends something', () => {
  const page = parseAriaSnapshot(`- link "Closed" [ref=e1] [acts]:\n  - /url: /issues/1?status=5`)
  expect(classifyActivation(page.get('e1'), { kind: 'blank' }).cls).toBe('communicate')
})

it('tries a link that posts something, and trusts one that is called “Edit” as it would a button', () => {
  const judge = (name: string, url = 'index.php') => {
    const reading = readingOf(`- link "${name}" [ref=e1] [posts] [acts]:\n  - /url: ${url}`)
    const page = {
      kind: 'page',
      url: 'https://shop.example/',
      title: null,
      httpStatus: null,
      reading,
    } as const
    const { cls, isOpen = false } = classifyActivation(reading.elements.get('e1'), page)
    return `${cls}${isOpen ? ', tried' : ''}`
  }
  expect(judge('Edit')).toBe('input')
  expect(judge('Copy')).toBe('communicate, tried')
  expect(judge('Edit', '/orders/7/cancel')).toBe('delete, tried')
})

it('takes “Archive” in a menu for what it leads to, and “Update” for a command', () => {
  const menu = ['info', 'review', 'edit', 'view'].map(part => [part, `/lists/${part}/choir`] as const)
  const judge = (name: string, url: string) => {
    const links = [...menu, [name, url] as const].map(
      ([label, address], at) => `- link "${label}" [ref=e${at}]:\n  - /url: ${address}`,
    )
    const reading = readingOf(links.join('\n'))
    const element = reading.elements.get(`e${menu.length}`)
    const page = {
      kind: 'page',
      url: 'https://shop.example/',
      title: null,
      httpStatus: null,
      reading,
    } as const
    return element && classifyActivation(element, page).cls
  }
  expect([judge('Archive', '/lists/arc/choir'), judge('Update', '/lists/upd/choir')]).toEqual([
    'input',
    'communicate',
  ])
})
