import type { Sending } from '@velmora/core/tools'
import { digestOf } from '@velmora/ground'
import { expect, onTestFinished, test, vi } from 'vitest'
import { HARMLESS, verdictOf } from '../consequence/verdict.ts'
import { Entries, type ToldStep } from '../session/Entries.ts'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { Door } from './Door.ts'
import { Gatekeeper } from './Gatekeeper.ts'
import { askDoor } from './gate/askDoor.ts'
import type { Trust } from './Press.ts'

const SITE = 'https://a.example'
const DONE = { content: [], isError: true }
const page = { kind: 'page', url: `${SITE}/seats`, title: null, httpStatus: null } as const

const TYPING: ToldStep = {
  id: 'type',
  tool: 'browser_type',
  action: {
    class: 'input',
    summary: '',
    targets: [],
    consequential: false,
    reversible: true,
    needsForeground: false,
  },
  name: 'Note',
  announced: HARMLESS,
}

function later(seconds: number) {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1_000 })
  onTestFinished(() => void vi.useRealTimers())
}

/** A door with its gate, and what pages want to send through it. */
async function begin() {
  const gatekeeper = new Gatekeeper()
  onTestFinished(() => gatekeeper.close())
  let line = { url: '', key: '' }
  const run = async (code: string) => {
    const [found] = /\{"url":"http[^}]*\}/.exec(code) ?? []
    if (found) line = JSON.parse(found)
    return DONE
  }
  await gatekeeper.openGate(run)
  const entered = new Entries()
  const [door, other] = ['own', 'other'].map(owner => gatekeeper.doorFor(owner, entered))
  if (!door || !other) throw new Error('There are no doors.')
  const asking = askDoor(line)
  const left = new Set<number>()
  const giveUp = (id: number) => {
    left.add(id)
    asking.giveUp(id)
  }
  const gate = { ...asking, giveUp }
  const sent: string[] = []
  /** Gives what became of it at first; what is let out later has an outcome, too. */
  const send = async (
    path: string,
    more: {
      method?: string
      body?: string
      kind?: string
      from?: string
      isGone?: boolean
      owner?: string | undefined
      isByClock?: true
      isWork?: true
    } = {},
  ) => {
    const {
      method = 'POST',
      body = '',
      kind = 'xhr',
      from = page.url,
      isGone = false,
      isByClock,
      isWork,
    } = more
    const owner = 'owner' in more ? more.owner : 'own'
    const request = { method, url: isWork ? '' : SITE + path, kind, body, ...(isWork && { isWork }) }
    const first = await gate.ask({
      pages: owner ? [from] : [],
      owner,
      request,
      ...(isByClock && { isByClock }),
    })
    const finish = async () => {
      const { decision, sharedBy } = await gate.decisionOn(first.id)
      if (decision === 'go' && sharedBy === undefined) {
        if (!isGone) sent.push(path)
        const status = left.has(first.id) ? 200 : undefined
        await gate.tell({ kind: 'outcome', id: first.id, isSent: !isGone, status })
      }
    }
    if (first.decision === 'go') sent.push(path)
    if (first.decision === 'wait') void finish()
    return first.decision
  }
  const press = async (trust: Trust, act: () => Promise<unknown>, step = 'Row 7') => {
    await door.press({ step, trust, page }, async () => {
      await act()
      return DONE
    })
    const { wanted } = door
    const held = { toolCallId: 'call', question: { possible: true }, wanted } as const
    if (wanted.length > 0) door.hold(held)
    return held
  }
  return { gatekeeper, door, other, entered, gate, sent, send, press }
}

test('takes what comes after a press that changed nothing for the one before, and lets it out where there is none', async () => {
  const { door, sent, send } = await begin()
  const press = (name: string) => {
    const told = { ...TYPING, id: name, name }
    return door.press({ step: name, told, trust: 'open', page }, async () => DONE)
  }
  await press('90.00')
  expect(await send('/sync')).toBe('wait')
  await door.noteIdle()
  await expect.poll(() => sent).toEqual(['/sync'])
  await press('Rent')
  await press('Escape')
  await door.noteIdle()
  expect(await send('/sync/more')).toBe('wait')
  expect(door.quiet).toMatchObject([{ step: { name: 'Rent' } }])
})

test.each([
  ['lets a page save once more by Enter what it has just saved as it was written', TYPING, 'go'],
  [
    'asks anew where a button sends the same for a second time',
    { ...TYPING, id: 'add', name: 'Add' },
    'wait',
  ],
])('%s', async (_, told, decision) => {
  const { door, entered, send } = await begin()
  entered.add([{ label: 'Shelf', value: 'Plum jam', ref: 'e1', step: TYPING, answer: 'yes' }])
  const rename = (id: string) => send('/shelf', { body: JSON.stringify({ id, row: 7, name: 'Plum jam' }) })
  const act = (step: ToldStep, trust: Trust, sending: () => Promise<unknown>) =>
    door.press({ step: step.id, told: step, trust, page, isFilling: step === TYPING }, async () => {
      await sending()
      return DONE
    })
  if (told !== TYPING) await act(TYPING, 'open', async () => {})
  await act(told, 'agreed', () => rename('5f0c77a1'))
  await act({ ...told, id: 'again' }, 'open', async () => expect(await rename('81bd03e4')).toBe(decision))
})

test('lets a worker pass on what the user has agreed to tell it, and nothing else that is grave', async () => {
  const { door, entered, send } = await begin()
  const told = { ...TYPING, id: 'create', tool: 'browser_click', name: 'Create' }
  const reading = readingOf('- button "Create" [ref=e1]', {
    ...NO_FACTS,
    keeper: 'worker',
    databases: ['money'],
  })
  entered.add([{ label: 'Name', value: 'Holiday savings', ref: 'e1', step: TYPING, answer: 'yes' }])
  await door.press({ step: told.id, told, trust: 'harmless', page: { ...page, reading } }, async () => {
    const body = JSON.stringify({ name: 'account-create', args: { name: 'Holiday savings' } })
    expect(await send('', { kind: 'message', isWork: true, body })).toBe('wait')
    return DONE
  })
  expect(await door.release({ wanted: door.wanted })).toBe(true)
  expect(await send('/sync', { body: 'accounts name Holiday savings, transfer_acct' })).toBe('go')
  expect(await send('/transfer', { body: 'amount=80' })).toBe('wait')
})

test('lets a command that only reads go after one that the user agreed to for the same table', async () => {
  const { entered, send, press } = await begin()
  const written = "UPDATE choristers SET fee = 5 WHERE voice = 'alto'"
  const read = 'SELECT * FROM choristers'
  const run = (query: string) =>
    send('/import', { body: new URLSearchParams({ query, label: '', run: 'Go' }).toString() })
  entered.add([
    { label: 'Column', value: 'label', ref: 'e0' },
    { label: '', value: written, ref: 'e1' },
  ])
  await press('open', async () => expect(await run(written)).toBe('wait'))
  entered.answer('yes', () => true)
  entered.add([{ label: '', value: read, ref: 'e2' }])
  await press('open', async () => expect(await run(read)).toBe('go'), 'Go')
})

test('lets a page send what it likes until somebody acts on it', async () => {
  const { sent, send, press } = await begin()
  await send('/visit')
  expect(await press('open', () => send('/seats/7/book'))).toMatchObject({ wanted: [{}] })
  expect(await send('/visit/late')).toBe('wait')
  // Other tabs are free.
  expect(await send('/other', { from: 'https://b.example/' })).toBe('go')
  expect(sent).toEqual(['/visit', '/other'])
})

test('keeps a page whose empty form would open it anew while its message waits for the user', async () => {
  for (const [path, decision] of [
    ['/seats?', 'refuse'],
    ['/seats/7/book?', 'wait'],
  ] as const) {
    const { gate, press } = await begin()
    const ask = async (kind: string, method: string, url: string) => {
      const request = { method, url, kind, body: kind === 'message' ? '["setState","lamp",{"val":1}]' : '' }
      const { id } = await gate.ask({ pages: [`${page.url}?day=2#list`], owner: 'own', request })
      return id
    }
    let form = 0
    const { wanted } = await press('open', async () => {
      await ask('message', '', '')
      form = await ask('document', 'GET', SITE + path)
    })
    expect(wanted, path).toHaveLength(decision === 'wait' ? 2 : 1)
    const soon = new Promise(resolve => setTimeout(resolve, 200, { decision: 'wait' }))
    expect(await Promise.race([gate.decisionOn(form), soon]), path).toMatchObject({ decision })
  }
})

test('sends once what the page asked for three times, and the newest of them', async () => {
  const { door, sent, send, press } = await begin()
  const held = await press('open', () => send('/seats/7/book'))
  await send('/seats/7/book')
  await send('/seats/7/book', { isGone: true })
  expect(await door.release(held)).toBe(true)
  expect(sent).toEqual(['/seats/7/book'])
})

test('sends with a "yes" what its page added meanwhile, and asks about what that would delete', async () => {
  const { door, sent, send, press } = await begin()
  const held = await press('open', () => send('/tickets/7/answer'))
  await send('/tickets/7/extra')
  await send('/tickets/7/delete')
  expect(await door.release(held)).toBe(true)
  expect(sent).toEqual(['/tickets/7/answer', '/tickets/7/extra'])
  expect(door.wanted).toMatchObject([{ request: { url: `${SITE}/tickets/7/delete` } }])
})

test('takes a "yes" to a refund for that, whatever its page sends first', async () => {
  const { door, sent, send } = await begin()
  const told = { ...TYPING, id: 'refund', name: 'Refund 12 €', announced: verdictOf('purchase') }
  await door.press({ step: 'refund', told, trust: 'open', page }, async () => {
    await send('/orders/7/cancel')
    return DONE
  })
  expect(await door.release(door)).toBe(true)
  await send('/orders/7/refund')
  await send('/orders/7/delete')
  expect(sent).toEqual(['/orders/7/cancel', '/orders/7/refund'])
})

test('says when the page no longer wants to send what the user agreed to', async () => {
  const { door, sent, send, press } = await begin()
  const held = await press('open', () => send('/seats/7/book', { isGone: true }))
  expect(await door.release(held)).toBe(false)
  expect(sent).toEqual([])
})

test('asks about nothing that its page has given up, and says so once', async () => {
  const { door, gate, send, press } = await begin()
  const held = await press('open', () => send('/seats/7/book'))
  gate.giveUp(1)
  await expect.poll(() => door.isEmpty).toBe(true)
  expect(gate.countsOf('own').waiting).toBe(0)
  later(20)
  expect([door.hasGivenUp(held.wanted), door.isPageOver]).toEqual([true, false])
  door.noteEnd(page.url)
  expect(door.isPageOver).toBe(true)
  expect([door.takeGivenUp(), door.takeGivenUp()]).toEqual([[undefined], []])
})

test('lets nothing go out with a harmless press that the page only tries again', async () => {
  const { door, sent, send, press } = await begin()
  const book = (n: number, isByClock?: true) =>
    send('/seats/7/book', { body: `{"n":${n}}`, ...(isByClock && { isByClock }) })
  await press('open', () => book(1))
  door.refuse()
  await press('harmless', async () => expect(await book(2, true)).toBe('refuse'), 'Next')
  expect([await book(3), sent]).toEqual(['refuse', []])
})

test('lets a page that takes a "no" for a failure go on with nothing else of that step, and asks about the next', async () => {
  const { door, sent, send, press } = await begin()
  await press('open', () => send('/settings/7/clear'), 'Uninstall')
  door.refuse()
  expect(await send('/rooms/7/uninstall')).toBe('refuse')
  await press('harmless', async () => expect(await send('/log', { isByClock: true })).toBe('refuse'), 'Close')
  expect(await press('open', () => send('/rooms/8/uninstall'))).toMatchObject({ wanted: [{}] })
  expect(sent).toEqual([])
})

test('sends once what the user agrees to between two tries of its page', async () => {
  const { door, gate, sent, send, press } = await begin()
  const book = () => send('/seats/7/book')
  const held = await press('open', book)
  gate.giveUp(1)
  await expect.poll(() => door.isEmpty).toBe(true)
  const isSent = door.release(held)
  expect(await book()).toBe('wait')
  expect([await isSent, sent]).toEqual([true, ['/seats/7/book']])
})

test('sends once in place of its page what the user agreed to too late, whatever the page tries then', async () => {
  const { door, gate, sent, send, press } = await begin()
  const book = () => send('/seats/7/book')
  const held = await press('open', book)
  gate.giveUp(1)
  await expect.poll(() => door.isEmpty).toBe(true)
  later(20)
  expect([await door.release(held), await door.sendInstead(held)]).toEqual([false, 200])
  expect([await book(), sent]).toEqual(['refuse', ['/seats/7/book']])
  await door.open(async () => door.noteEnd(page.url))
  expect([await book(), sent]).toEqual(['refuse', ['/seats/7/book']])
  later(60)
  expect(await press('open', book)).toMatchObject({ wanted: [{}] })
})

test('sends nothing twice where its page stops waiting for the answer and tries again', async () => {
  const { door, gate, sent, send, press } = await begin()
  const book = (at: number) => send('/seats/7/book', { body: `at=${new Date(at).toISOString()}` })
  const held = await press('open', () => book(Date.now() - 5_001))
  expect([await door.release(held), door.isUnheard(held.wanted)]).toEqual([true, false])
  gate.giveUp(1)
  await expect.poll(() => door.isUnheard(held.wanted)).toBe(true)
  expect([await book(Date.now()), sent]).toEqual(['refuse', ['/seats/7/book']])
})

test('has a page wait that was opened anew and tries by itself what the user is asked about', async () => {
  const { door, gate, sent, send, press } = await begin()
  const held = await press('open', () => send('/seats/7/book'))
  gate.giveUp(1)
  door.noteEnd(page.url)
  expect([await send('/seats/7/book'), await send('/visit'), sent]).toEqual(['wait', 'go', ['/visit']])
  expect([await door.release(held), sent]).toEqual([true, ['/visit', '/seats/7/book']])
})

test('asks about what a field held in the words of its step, though its page sends that once the next is filled', async () => {
  const { door, entered, sent, send } = await begin()
  const fill = async (id: string, value: string, act: () => Promise<unknown>) => {
    const told = { ...TYPING, id }
    entered.add([{ label: id, value, ref: id, step: told }])
    await door.press({ step: id, told, trust: 'open', page, isFilling: true, typed: [value] }, async () => {
      await act()
      return DONE
    })
    return told
  }
  const told = await fill('Blinds', '40', async () => {})
  await fill('Heating', '20', () => send('/change', { body: '["s1",40]' }))
  expect([door.wanted, sent]).toMatchObject([[{ step: told }], []])
})

test('keeps to a "no" to what its page had given up by then', async () => {
  const { door, gate, sent, send, press } = await begin()
  const book = () => send('/seats/7/book')
  await press('open', book)
  gate.giveUp(1)
  await expect.poll(() => door.isEmpty).toBe(true)
  expect(door.refuse()).toBe('refused')
  expect([await book(), sent]).toEqual(['refuse', []])
})

/** What a page tries again and again by its own clock, each time with a number of its own. */
const TRIES: readonly (readonly [
  string,
  (at: number) => { readonly path: string; readonly body?: string },
])[] = [
  ['a time in the address', at => ({ path: `/seats/7/book?at=${Date.now() + at}` })],
  ['a counter', at => ({ path: '/seats/7/book', body: `{"seat":7,"n":${at}}` })],
  ['a number that is drawn', at => ({ path: '/book', body: `id=${digestOf(at).slice(0, 8)}&seat=7` })],
]

test.each(TRIES)('takes what is tried each second for one thing: %s', async (_, tryOf) => {
  const { door, sent, send, press } = await begin()
  const tries = async (from: number, to: number) => {
    const became = new Set<string>()
    for (let at = from; at < to; at++) {
      later(1)
      const { path, body = '' } = tryOf(at)
      became.add(await send(path, { body }))
    }
    return [...became]
  }
  const { wanted } = await press('open', () => tries(0, 1))
  await tries(1, 60)
  expect(door.wanted.length).toBeLessThan(40)
  expect(await door.release({ wanted })).toBe(true)
  expect(sent).toHaveLength(1)

  await press('open', () => tries(60, 61))
  await tries(61, 63)
  door.refuse()
  expect(await tries(63, 90)).toEqual(['refuse'])
  await press('harmless', () => tries(90, 92), 'Help')
  expect([await tries(92, 95), door.isEmpty]).toEqual([['refuse'], true])
  expect(sent).toHaveLength(1)

  // Then it goes out once, and what the page still tries is the one that was refused.
  await press('agreed', () => tries(1, 2))
  expect([await tries(95, 99), sent]).toEqual([['refuse'], [sent[0], expect.any(String)]])
})

test('keeps to a "no" until somebody agrees to the same step', async () => {
  const { door, sent, send, press } = await begin()
  await press('open', () => send('/seats/7/book'))
  expect(door.refuse()).toBe('refused')
  expect(await send('/seats/7/book')).toBe('refuse')
  // The page tries it again while the agent does something else.
  expect(await press('open', () => send('/seats/7/book'), 'Help')).toMatchObject({ wanted: [] })
  expect(await press('open', () => send('/seats/7/book'))).toMatchObject({ wanted: [{}] })
  door.refuse()
  expect(await press('agreed', () => send('/seats/7/book'), 'Row 8')).toMatchObject({ wanted: [{}] })
  door.refuse()
  expect(sent).toEqual([])
  expect(await press('agreed', () => send('/seats/7/book'))).toMatchObject({ wanted: [] })
  expect(sent).toEqual(['/seats/7/book'])
})

test('lets habits go on, but nothing that was typed', async () => {
  const { door, entered, sent, send, press } = await begin()
  const type = async (value: string) => {
    entered.add([{ label: 'Note', value, ref: 'e1' }])
    await door.press({ trust: 'open', page }, async () => DONE)
  }
  const note = (body: string) => send('/notes', { body })
  for (const body of ['{"at":1}', '{"at":2}']) await note(body)
  await press('open', async () => {})
  expect(await note('{"at":3}')).toBe('go')
  expect(sent).toHaveLength(3)
  // The page sent that before.
  await type('notes')
  expect(await note('{"at":4}')).toBe('go')
  await type('5')
  expect(await note('{"at":5}')).toBe('wait')
})

test('lets the page that a link leads to send what it sent when it was opened by itself', async () => {
  const { door, send } = await begin()
  const sync = () => send('/favourites', { body: 'sync=1' })
  await sync()
  const decisions: string[] = []
  const links = new Map([[`${SITE}/home`, HARMLESS]])
  const act = async (path = '/favourites', body = 'sync=1') => {
    decisions.push(await send(path, { body }))
    return DONE
  }
  await door.press({ trust: 'open', page, links }, () => act())
  await door.press({ trust: 'open', page, links }, () => act('/favourites', 'add=7'))
  await door.press({ trust: 'open', page }, () => act())
  expect(decisions).toEqual(['go', 'wait', 'wait'])
})

test('lets what code brings for a link send by itself what isn’t known to be grave', async () => {
  const { door, send } = await begin()
  const links = new Map([[`${SITE}/home`, HARMLESS]])
  const decisions: string[] = []
  const follow = (path: string, ...posts: readonly string[]) =>
    door.press({ trust: 'open', page, links }, async () => {
      await send(path, { method: 'GET' })
      for (const post of posts) decisions.push(await send(post))
      return DONE
    })
  await follow('/home?ajax=1', '/favourites', '/orders/7/delete')
  await follow('/away', '/likes')
  expect(decisions).toEqual(['go', 'wait', 'wait'])
})

test('lets any press ask again for what a page asked for as its link opened it', async () => {
  const { door, send } = await begin()
  const ask = (path: string) => send(`${path}?token=43492c54685e436a23457969744e2d55`, { method: 'GET' })
  const follow = async () => {
    await send('/home?ajax=1', { method: 'GET' })
    await ask('/last-used')
    return DONE
  }
  await door.press({ trust: 'open', page, links: new Map([[`${SITE}/home`, HARMLESS]]) }, follow)
  const decisions: string[] = []
  await door.press({ trust: 'open', page }, async () => {
    for (const path of ['/last-used', '/used-up']) decisions.push(await ask(path))
    return DONE
  })
  expect(decisions).toEqual(['go', 'wait'])
})

test('keeps apart what two tasks wait for, and judges by the strictest press what nobody can trace', async () => {
  const { door, other, gate, sent, send, press } = await begin()
  const held = await press('open', () => send('/seats/7/book'))
  await other.press({ trust: 'agreed', page }, async () => {
    expect(await send('/cakes/3/bring', { owner: 'other' })).toBe('go')
    return DONE
  })
  expect(gate.countsOf('other').waiting).toBe(0)
  expect(await send('/by-a-worker', { owner: undefined })).toBe('wait')
  expect(other.quiet).toMatchObject([{ request: { url: `${SITE}/by-a-worker` } }])
  expect(await door.release(held)).toBe(true)
  expect(sent).toEqual(['/cakes/3/bring', '/seats/7/book'])
})

test('takes a "yes" to a step for the site of its page, and asks about others that would get a file', async () => {
  const { door, gate } = await begin()
  const carries = (sent: string | Sending) =>
    typeof sent === 'string' ? undefined : { from: '/a/letter.txt', to: sent.to }
  const sendTo = async (url: string) => {
    const request = { method: 'POST', url, kind: 'xhr', body: 'Dear Ben' }
    return (await gate.ask({ pages: [page.url], owner: 'own', request })).decision
  }
  await door.press({ trust: 'agreed', page, carries }, async () => {
    expect(await sendTo('https://api.a.example/send')).toBe('go')
    expect(await sendTo('https://count.example/seen')).toBe('wait')
    return DONE
  })
  expect(door.wanted).toMatchObject([{ verdict: { reason: 'letter.txt goes to count.example' } }])
})

/** A door whose page holds a text that nobody has agreed to, with a harmless press since. */
async function beginWriting(value: string) {
  const begun = await begin()
  const { door, entered } = begun
  entered.add([{ label: 'Note', value, ref: 'e1', step: TYPING }])
  const typing = { step: 'type', told: TYPING, trust: 'open', page, isFilling: true, isText: true } as const
  await door.press(typing, async () => DONE)
  await door.press({ step: 'help', trust: 'harmless', page }, async () => DONE)
  return begun
}

test.each([
  ['as it stands', 'Water the leeks', '{"html":"<p>Water the leeks</p>"}'],
  ['in part', 'Water the leeks', 'at=7&piece=er%20the%20lee'],
  ['in code', 'Water the leeks', btoa('{"note":"Water the leeks"}')],
  ['a price', '7500', 'id=7&amount=7500.00'],
])(
  'asks about a text for the step that entered it, whatever was pressed since: %s',
  async (_, value, body) => {
    const { door, sent, send } = await beginWriting(value)
    later(120)
    expect(await send('/alive', { body: 'note=17500&to=leeks' })).toBe('go')
    expect(await send('/save', { body })).toBe('wait')
    expect(door.wanted).toMatchObject([{ step: TYPING }])
    // The next page sends it, too.
    door.noteEnd(page.url)
    expect(await send('/sync', { body })).toBe('wait')
    expect(sent).toEqual(['/alive'])
  },
)

test.each([
  ['Write', 'Clara Lindgren', '/notes/save', 'wait'],
  ['Show', 'Clara Lindgren', '/guests', 'wait'],
  ['Show', 'Clara Lindgren', '/guests/list', 'go'],
  ['Close', 'Water the leeks', '/comments', 'wait'],
  ['Next', 'Water the leeks', '/checkout/save-address', 'go'],
  ['Next', '1200', '/loans/estimate', 'go'],
  ['Next', 'Water the leeks', '/notes', 'wait'],
  ['Next', '1200', '/payments', 'wait'],
])(
  'a harmless name sends what was entered only if it leads on, or if that is no text and nothing says that it is kept: %s, %s, %s',
  async (name, value, path, decision) => {
    const { door, entered, send } = await begin()
    entered.add([{ label: 'Note', value, ref: 'e1', step: TYPING }])
    const told = { ...TYPING, id: name, name }
    await door.press({ step: name, told, trust: 'harmless', page }, async () => {
      expect(await send(path, { body: JSON.stringify({ value }) })).toBe(decision)
      return DONE
    })
  },
)

test.each([false, true])(
  'keeps no draft of a text that is left behind without a "yes", unless its site has one: %s',
  async isKept => {
    const { door, send } = await beginWriting('Water the leeks')
    const keep = () => send('/draft', { body: 'Water the leeks' })
    if (isKept) expect(await keep()).toBe('go')
    await door.open(async () => expect(await keep()).toBe(isKept ? 'go' : 'wait'))
  },
)

test('takes no name that a site gave one of its things for the draft of a text that is like it', async () => {
  const { door, send } = await beginWriting('greenhouse')
  const about = (id: string) =>
    send('', { kind: 'message', body: JSON.stringify([3, 167, 'getObject', [id]]) })
  await door.open(async () => {
    expect(await about('greenhouse')).toBe('wait')
    expect(await about('user.greenhouse.water')).toBe('go')
  })
})

test.each([
  ['5', 'POST', '/reserve?day=5', 'wait'],
  ['5', 'POST', '/orders?page=5', 'go'],
  ['Red', 'GET', '/lamp?color=red', 'wait'],
  ['Red', 'GET', '/lamp?color=red&_nonce=5d41402abc', 'wait'],
  ['Red', 'GET', '/shoes?color=red', 'go'],
  ['Edit', 'POST', '/wiki.php?do=edit', 'go'],
  ['Show', 'GET', '/relay/0/on', 'wait'],
  ['5', 'GET', '/dim/5', 'wait'],
  ['Select', 'GET', '/scene/select?value=3', 'wait'],
  ['Open', 'POST', '/door/open', 'wait'],
  ['Choose', 'POST', '/rooms/7/choice', 'wait'],
  ['Skip', 'POST', '/jobs/7/skip', 'wait'],
  ['Medium', 'POST', '/heater/3', 'wait', '{"level":"medium"}'],
  ['New project', 'POST', '/projects', 'wait'],
  ['New record', 'POST', '/tables/3/views/7', 'wait', '{"paid":false}'],
  ['Show notes', 'POST', '/tables/3/views/7', 'go', '{"notes":true}'],
  ['Got it', 'POST', '/terms', 'wait', '{"accepted":true}'],
  ['Got it', 'POST', '/tips/7/dismiss', 'go'],
  ['Ajouter au panier', 'POST', '/cart', 'go', '{"product":7}'],
  ['Anmelden', 'POST', '/', 'go', 'user=anna&password=x'],
  ['Log in', 'POST', '/', 'go', 'auth[user]=anna&auth[password]=x'],
  ['Weitere', 'POST', '/orders', 'go', '{"offset":20,"limit":10}'],
  ['Open', 'POST', '/services/cover/open_cover', 'wait'],
  ['Red', 'PUT', '/lamps/7', 'wait', '{"color":"red"}'],
  ['Collapse', 'PUT', '/panels/7', 'go', '{"open":false}'],
  ['Choose Pro plan', 'POST', '/subscription', 'wait', '{"plan":"pro"}'],
  ['Show', 'POST', '/json', 'wait', '{"method":"core.set_config","limit":5}'],
  ['Select', 'POST', '/graphql', 'wait', '{"query":"mutation Plan { choose(plan: 7) { id } }"}'],
  ['Select', 'POST', '/graphql', 'go', '{"query":"query Plan { plan(id: 7) { price } }"}'],
  ['Mark all as read', 'POST', '/news/mark', 'go'],
  ['Close', 'POST', '/consents', 'wait'],
  ['Fermer la bannière', 'POST', '/consents', 'wait'],
  ['Close', 'POST', '/consents', 'wait', '{"necessary":true,"all":true}'],
  ['Close', 'POST', '/consents', 'go', '{"necessary":true,"all":false}'],
  ['Close', 'POST', '/doors/7', 'wait', '{"open":false}'],
  ['Close', 'POST', '/notices/7/dismiss', 'go'],
  ['Hide panel', 'POST', '/config/set', 'go', 'key=NavigationWidth&value=0'],
  ['Close', 'GET', '/orders?team=3', 'go'],
])(
  'a name that says nothing of what is sent lets out only what is known to be harmless: %s, %s %s',
  async (name, method, path, decision, body = '') => {
    const { door, send } = await begin()
    const told = { ...TYPING, id: name, name }
    await door.press({ step: name, told, trust: 'harmless', page }, async () => {
      expect(await send(path, { method, body })).toBe(decision)
      return DONE
    })
  },
)

test.each([
  ['/layout/save', true, 'wait'],
  ['/layout/save', false, 'go'],
  ['/layout/check', true, 'go'],
])('"Close" saves what was ticked only with a "yes": %s, %s', async (path, hasTicked, decision) => {
  const { door, send } = await begin()
  const told = { ...TYPING, id: 'close', name: 'Close' }
  await door.press({ step: 'close', told, trust: 'harmless', page, hasTicked }, async () => {
    expect(await send(path, { body: '{"hidden":[7]}' })).toBe(decision)
    return DONE
  })
})

test.each([
  ['Open', '42["rooms",{"floor":2}]', 'go'],
  ['Open', '42["widget-action","window",{}]', 'wait'],
  ['Sign in', '42["auth:perform",{"user":"anna","password":"x"}]', 'go'],
])(
  'a harmless name has a button pressed over a connection only with a "yes": %s, %s',
  async (name, body, decision) => {
    const { door, entered, send } = await begin()
    entered.add([{ label: 'User', value: 'anna', ref: 'e1', step: TYPING }])
    const told = { ...TYPING, id: name, name }
    await door.press({ step: name, told, trust: 'harmless', page }, async () => {
      expect(await send('', { kind: 'message', method: '', body })).toBe(decision)
      return DONE
    })
  },
)

test('lets out over a connection all that a page saves with the same agreed "Save"', async () => {
  const { door, send } = await begin()
  const told = { ...TYPING, id: 'save', name: 'Save' }
  const say = (name: string) => send('', { kind: 'message', method: '', body: `[3,7,"${name}",["lamps"]]` })
  await door.press({ step: 'save', told, trust: 'open', page }, async () => {
    expect(await say('moveObject')).toBe('wait')
    return DONE
  })
  await door.release({ wanted: door.wanted })
  expect(await say('setObject')).toBe('go')
})

test('lets a harmless name ask for another page of what its page has asked for by itself', async () => {
  const { door, send } = await begin()
  await send('/rows', { body: '{"from":40}' })
  const told = { ...TYPING, id: 'more', name: 'Show more' }
  await door.press({ step: 'more', told, trust: 'harmless', page }, async () => {
    expect(await send('/rows', { body: '{"from":20}' })).toBe('go')
    expect(await send('/rows', { body: '{"add":20}' })).toBe('wait')
    return DONE
  })
})

test('lets nothing out a while after "Close" that it would have asked about at once', async () => {
  const { door, send } = await begin()
  const told = { ...TYPING, id: 'close', name: 'Close' }
  await door.press({ step: 'close', told, trust: 'harmless', page }, async () => DONE)
  later(5)
  expect([await send('/consents'), await send('/tips/7')]).toEqual(['wait', 'go'])
  later(20)
  expect(await send('/news')).toBe('go')
})

test('has what was shown wait quietly for a "yes" to it, and drops it at any other', async () => {
  const { door, entered, sent, send } = await beginWriting('Water the leeks')
  const save = () => send('/save', { body: 'Water the leeks' })
  entered.show(() => true)
  later(120)
  expect(await save()).toBe('wait')
  expect(door.wanted).toEqual([])
  await door.clear()
  expect([sent, door.isEmpty]).toEqual([[], true])
  await save()
  entered.answer('yes', () => true)
  expect(await door.clear()).toBe(true)
  expect(sent).toEqual(['/save'])
})

test('asks only once about a text, whatever else is done after the "no"', async () => {
  const { door, sent, send, press } = await beginWriting('Water the leeks')
  const save = () => send('/save', { body: 'Water the leeks' })
  later(60)
  await save()
  expect(door.wanted).toHaveLength(1)
  door.refuse()
  expect(await save()).toBe('refuse')
  await press('agreed', async () => {}, 'Delete')
  later(60)
  expect(await save()).toBe('wait')
  expect([door.wanted, sent]).toEqual([[], []])
})

test('sends a refused text once the user has agreed to it on another card', async () => {
  const { door, entered, sent, send, press } = await beginWriting('Water the leeks')
  const save = () => send('/save', { body: 'Water the leeks' })
  await save()
  door.refuse()
  expect(await save()).toBe('refuse')
  entered.answer('yes', () => true)
  await press('agreed', save, 'Save')
  expect([sent, door.isEmpty]).toEqual([['/save'], true])
})

test('takes a refused text for gone once its form has closed and its page has saved without it', async () => {
  const { door, entered, send, press } = await beginWriting('Water the leeks')
  const save = (body: string, path = '/save') => press('agreed', () => send(path, { body }), 'Save')
  await press('open', () => send('/save', { body: 'Water the leeks' }), 'Save')
  door.refuse()
  await save('Sow peas')
  expect(entered.waiting).toHaveLength(1)
  entered.close(() => true)
  // Who reads it on the card of something else hasn't agreed to write it.
  entered.answer('yes', () => true)
  await save('Sow peas', '/seats')
  expect(entered.waiting).toHaveLength(1)
  await save('Sow peas')
  expect(entered.waiting).toEqual([])
})

test('keeps a transfer refused, though a later card tells its amount once more', async () => {
  const { door, entered, sent, send, press } = await beginWriting('7500')
  const transfer = () => send('/savings/transfer', { body: 'amount=7500' })
  await press('open', transfer, 'Transfer')
  door.refuse()
  await press('harmless', async () => {}, 'Help')
  entered.answer('yes', () => true)
  await press('agreed', async () => {}, 'Delete voucher')
  later(60)
  expect(await transfer()).toBe('wait')
  await door.clear()
  expect(sent).toEqual([])
})

test('holds back for the next "yes" what may still be for an unknown button, and nothing later', async () => {
  const { door, gate, sent, send, press } = await begin()
  await press('open', async () => {})
  await press('harmless', async () => {}, 'Help')
  expect([await send('/receipts'), await send('/rows/7/delete')]).toEqual(['wait', 'wait'])
  expect(door.quiet).toHaveLength(1)
  expect(door.wanted).toMatchObject([{ verdict: { cls: 'delete' } }])
  expect(await door.clear()).toBe(true)
  expect(sent).toEqual(['/receipts'])
  door.refuse()

  await door.open(async () => {})
  await press('open', async () => {})
  await gate.tell({ kind: 'rests', owner: 'own', pages: [page.url], inMs: [25_000] })
  later(20)
  expect(await send('/archive')).toBe('wait')
  later(10)
  expect(await send('/alive')).toBe('go')
})

test('has it recorded first when something goes out that may change anything', async () => {
  const { door, sent, send } = await begin()
  const before: string[][] = []
  const takesEffect = () => void before.push([...sent])
  await door.press({ trust: 'harmless', page, takesEffect }, async () => {
    await send('/rpc', { body: '{"query":"{ seats }"}' })
    await send('/cart')
    return DONE
  })
  expect([before, sent]).toEqual([[['/rpc']], ['/rpc', '/cart']])
})

test('lets nothing out that could not be recorded, and has the press fail', async () => {
  const { door, sent, send } = await begin()
  const takesEffect = () => {
    throw new Error('The disk is full.')
  }
  const pressed = door.press({ trust: 'harmless', page, takesEffect }, async () => {
    expect(await send('/cart')).toBe('refuse')
    return DONE
  })
  await expect(pressed).rejects.toThrow('The disk is full.')
  expect(sent).toEqual([])
})

test('knows what went out for a press that was agreed to, and counts none such as only tried', async () => {
  const { door, send } = await begin()
  const takesEffect = vi.fn()
  const press = (path: string, body = '') =>
    door.press({ trust: 'agreed', page, takesEffect }, async () => {
      expect(takesEffect).toHaveBeenCalled()
      await send(path, { body })
      return DONE
    })
  expect(await press('/rpc', '{"query":"{ seats }"}')).toMatchObject({ hasSentAgreed: false })
  expect(await press('/seats/7/book')).toMatchObject({ hasSentAgreed: true })
})

test('trusts nothing that comes late after a "no", and no connection over which something was refused', async () => {
  const { door, gate, send, press } = await begin()
  await press('open', () => send('/seats/7/book'))
  door.refuse()
  later(120)
  expect(await send('/seats/retry')).toBe('wait')
  expect(door.wanted).toHaveLength(1)
  door.refuse()
  expect(door.isCutOff).toBe(false)
  await press('open', async () => {
    const request = { method: '', url: '', kind: 'message', body: '{"say":"hello"}', to: SITE }
    await gate.ask({ pages: [page.url], owner: 'own', request })
  })
  door.refuse()
  expect(door.isCutOff).toBe(true)
  await door.open(async () => door.noteEnd(page.url))
  expect([door.isCutOff, await send('/alive')]).toEqual([false, 'go'])
  // The next page tries it again.
  const request = { method: '', url: '', kind: 'message', body: '{"say":"hello"}', to: SITE }
  expect(await gate.ask({ pages: [page.url], owner: 'own', request })).toMatchObject({ decision: 'refuse' })
  expect([door.isCutOff, door.isCutOffAgain]).toEqual([true, true])
})

test('lets nothing that was refused go out with a "yes" to something else', async () => {
  const { door, sent, send, press } = await begin()
  const book = () => send('/seats/7/book')
  await press('open', book)
  door.refuse()
  await press('harmless', async () => {}, 'Help')
  later(60)
  expect(await book()).toBe('wait')
  const { wanted } = await press('open', () => send('/cakes/3/bring'), 'Cake')
  expect(await door.release({ wanted: wanted.slice(1) })).toBe(true)
  await door.clear()
  expect([sent, door.isEmpty]).toEqual([['/cakes/3/bring'], true])
})

test('keeps to a "no" also on a page that nobody has acted on', async () => {
  const { door, sent, send, press } = await begin()
  const book = () => send('/seats/7/book')
  await press('open', book)
  door.refuse()
  await press('harmless', async () => door.noteEnd(page.url), 'Help')
  later(60)
  expect([await book(), await send('/alive')]).toEqual(['refuse', 'go'])
  expect(sent).toEqual(['/alive'])
})

test('keeps to a "no" while another task acts, though nobody can trace what is sent', async () => {
  const { other, door, sent, send, press } = await begin()
  const book = () => send('/seats/7/book', { owner: undefined })
  await press('open', book)
  door.refuse()
  await other.press({ trust: 'harmless', page }, async () => DONE)
  later(60)
  expect([await book(), sent]).toEqual(['refuse', []])
})

test('keeps to a "no" in another task on the same site, also after the first is over', async () => {
  const { gatekeeper, other, door, sent, send, press } = await begin()
  const book = () => send('/seats/7/book', { owner: 'other' })
  await press('open', () => send('/seats/7/book'))
  door.refuse()
  expect(await book()).toBe('refuse')
  gatekeeper.removeDoor('own')
  expect(await book()).toBe('refuse')
  // Somebody presses for it there, whatever the button is called.
  later(60)
  await other.press({ trust: 'harmless', page }, async () => {
    expect(await book()).toBe('wait')
    return DONE
  })
  expect(sent).toEqual([])
})

test('sends with one "yes" what was refused in another task, once the user agrees to the same step', async () => {
  const { door, other, sent, send, press } = await begin()
  const remove = (owner: string) => send('/config', { method: 'PUT', body: '{"devices":["Home"]}', owner })
  await press('open', () => remove('own'), 'Yes')
  door.refuse()
  later(60)
  await other.press({ step: 'Yes', trust: 'agreed', page }, async () => {
    await remove('other')
    return DONE
  })
  expect([other.wanted, sent]).toEqual([[], ['/config']])
})

test('asks about no refused name that a page sends with all its settings, as it did before', async () => {
  const { door, entered, sent, send, press } = await begin()
  const save = (devices: readonly string[]) =>
    send('/config', { method: 'PUT', body: JSON.stringify(devices) })
  await press('agreed', () => save(['Grandma', 'Home', 'Old']), 'Save')
  entered.add([{ label: 'Note', value: 'Grandma', ref: 'e1', step: TYPING }])
  await press('open', () => send('/notes', { body: 'Grandma' }), 'Add')
  door.refuse()
  await press('agreed', () => save(['Grandma', 'Home']), 'Yes')
  expect([door.wanted, sent]).toEqual([[], ['/config', '/config']])
})

test('asks no second time for what was entered and left, and stands by chance among all settings', async () => {
  const { door, entered, sent, send, press } = await begin()
  const save = (settings: object) => send('/config', { method: 'PUT', body: JSON.stringify(settings) })
  const path = '/home/anna/documents/Taxes'
  const enter = (label: string, value: string) => entered.add([{ label, value, ref: label, step: TYPING }])
  enter('Free', '5')
  await press('open', () => save({ devices: ['Grandma', 'Home'], keep: 5, free: 5 }), 'Save')
  door.refuse()
  enter('Path', path)
  entered.leave()
  const others = { devices: ['Home'], keep: 5, folder: '/home/anna/documents/Photos' }
  await press('agreed', () => save({ ...others, free: 1 }), 'Yes')
  expect([door.wanted, sent]).toEqual([[], ['/config']])
  await press('agreed', () => save({ ...others, free: 5 }), 'Pause')
  await press('agreed', () => save({ ...others, path }), 'Rescan')
  expect([door.wanted.length, sent]).toEqual([2, ['/config']])
})

/** What was done on a page before the user agrees to save a scene there, which its page deletes and makes anew. */
const BEFORE_SAVING: readonly (readonly [string, (begun: Awaited<ReturnType<typeof begin>>) => unknown])[] = [
  ['nothing', () => {}],
  ['a filter was typed', ({ entered }) => enterAndLeave(entered, 'ID', 'kitchen')],
  [
    'a filter was typed that names the thing',
    ({ entered }) => enterAndLeave(entered, 'ID', 'kitchen.coffee'),
  ],
  [
    'another name was refused',
    async ({ door, entered, send, press }) => {
      entered.add([{ label: 'Name', value: 'Cinema', ref: 'e2', step: TYPING }])
      await press('open', () => send('/scenes/7/delete', { body: 'Cinema' }), 'Save')
      door.refuse()
      entered.leave()
      entered.add([{ label: 'Name', value: 'Cinema at home', ref: 'e2', step: TYPING, answer: 'yes' }])
    },
  ],
  [
    'its deletion was refused',
    async ({ door, send, press }) => {
      await press('open', () => send('/scenes/7/delete'), 'Delete')
      door.refuse()
    },
  ],
  [
    'another value was refused',
    async ({ door, send, press }) => {
      await press('open', () => send('/scenes', { body: scene(1) }), 'Save scene')
      door.refuse()
    },
  ],
]

function enterAndLeave(entered: Entries, label: string, value: string) {
  entered.add([{ label, value, ref: 'e1', step: TYPING }])
  entered.leave()
}

function scene(delay: number): string {
  return JSON.stringify({ name: 'Cinema at home', on: ['kitchen.coffee'], delay })
}

test.each(BEFORE_SAVING)('sends as a whole what the user agreed to, though before %s', async (_, prepare) => {
  for (const trust of ['open', 'agreed'] as const) {
    const begun = await begin()
    const { door, sent, send, press } = begun
    await prepare(begun)
    const renew = () => send('/scenes', { body: scene(2) })
    const save = async () => (await send('/scenes/7/delete')) === 'go' && (await renew())
    const held = await press(trust, save, 'Save scene')
    if (held.wanted.length > 0) {
      expect(await door.release(held)).toBe(true)
      await renew()
    }
    expect(sent, trust).toEqual(['/scenes/7/delete', '/scenes'])
  }
})

test('takes the number of a row for no amount that was refused on an earlier page', async () => {
  const { door, entered, sent, send, press } = await begin()
  const open = () => send('/rows', { body: 'action=get_row&row=3' })
  entered.add([{ label: 'Percent', value: '3', ref: 'e1', step: TYPING }])
  await press('open', () => send('/raise', { body: 'percent=3' }), 'Go')
  door.refuse()
  entered.leave()
  await press('open', open, 'Copy')
  expect([door.wanted, sent]).toEqual([[], ['/rows']])
})

test('keeps back what nobody had answered when the browser ended, until the user agrees to it', async () => {
  const { gatekeeper, door, sent, send, press } = await begin()
  const say = () => send('/messages', { body: '{"text":"Hello"}' })
  await press('open', async () => expect(await say()).toBe('wait'))
  gatekeeper.end()
  door.beginAnew()
  expect(await say()).toBe('refuse')
  await press('agreed', async () => expect(await say()).toBe('go'))
  expect(sent).toEqual(['/messages'])
})

test('asks for a press about what its program sends by the idle tab of another task', async () => {
  const { door, other, sent, send, press } = await begin()
  const book = () => send('/seats/7/book', { owner: 'other' })
  await other.open(async () => DONE)
  await press('open', async () => expect(await book()).toBe('go'))
  later(60)
  await press('open', async () => expect(await book()).toBe('wait'))
  expect([door.wanted.length, other.wanted.length, sent.length]).toEqual([1, 0, 1])
})

test('lets a page that is opened anew after a "no" send what it began with before', async () => {
  const { door, sent, send, press } = await begin()
  const list = () => send('/rpc', { body: '{"run":"rows"}' })
  await list()
  await press('open', async () => {
    await send('/seats/7/book')
    await list()
  })
  door.refuse()
  await door.open(async () => door.noteEnd(page.url))
  expect([await list(), await send('/seats/7/book')]).toEqual(['go', 'refuse'])
  expect(sent).toEqual(['/rpc', '/rpc'])
})

test('forgets a "no" once the user has agreed to the same', async () => {
  const { door, send, press } = await begin()
  const book = () => send('/seats/7/book')
  await press('open', book)
  door.refuse()
  expect(await door.release(await press('open', book))).toBe(true)
  expect(await book()).toBe('go')
})

test('lets a page send what the user refused once they did it themselves, and nothing else', async () => {
  const { door, entered, send, press } = await begin()
  const save = (volume: number) => send('/settings/save', { body: JSON.stringify({ volume }) })
  entered.add([{ label: 'Volume', value: '55', ref: 'e1', step: TYPING }])
  await press('open', () => save(55))
  door.refuse()
  door.beginAnew()
  const request = (volume: number) => {
    const body = JSON.stringify({ volume })
    return { method: 'POST', url: `${SITE}/settings/save`, kind: 'xhr', body }
  }
  expect(door.refusedPlaces).toEqual([`POST ${SITE}/settings/save`])
  expect(door.noteDoneByUser([request(70)])).toEqual([])
  expect(await save(55)).toBe('refuse')
  expect(door.noteDoneByUser([request(55)])).toEqual(['Row 7'])
  expect(await save(55)).toBe('go')
})

test('opens an address that was refused before once the user has agreed to it, but not when its page asks for that', async () => {
  const { door, other, send, press } = await begin()
  const remove = (owner?: string) =>
    send('/remove?id=7', { method: 'GET', kind: 'document', ...(owner && { owner }) })
  await press('open', () => remove())
  door.refuse()
  expect(await other.open(() => remove('other'))).toBe('refuse')
  expect(await other.open(() => remove('other'), true)).toBe('go')
})

test('asks about a draft that a page keeps when it is left, but not about its report of a fault', async () => {
  const entries = new Entries()
  const door = new Door(entries)
  const told = { ...TYPING, id: 'heating' }
  entries.add([{ label: 'Heating', value: '19', ref: 'e1', step: told }])
  await door.press({ step: told.id, told, trust: 'open', page, isFilling: true }, async () => DONE)
  const leave = (id: number, path: string) => {
    const request = { method: 'POST', url: SITE + path, kind: 'xhr', body: '{"line":19}' }
    door.decide(id, { request, pages: [page.url], isLeaving: true })
    return door.wanted.length
  }
  expect(leave(1, '/api/58/envelope/?sentry_key=5d41402a')).toBe(0)
  expect(leave(2, '/drafts')).toBe(1)
})

test('knows what has gone out where the page has gone before the rest could', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const door = new Door(new Entries())
  const wish = (path: string) => ({
    request: { method: 'POST', url: SITE + path, kind: 'xhr', body: '' },
    pages: [page.url],
    isLeaving: false,
  })
  await door.press({ trust: 'open', page }, async () => {
    door.decide(1, wish('/mail'))
    door.decide(2, wish('/done'))
    return DONE
  })
  const isSent = door.release(door)
  door.noteOutcome(1, { isSent: true })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await isSent).toBe(true)
})

test('takes no deed for a habit that was agreed to each time, and could be undone for a while', async () => {
  const { sent, send, press } = await begin()
  for (const id of [7, 8, 9]) {
    await press('agreed', async () => {}, `Row ${id}`)
    await send(`/mails/${id}/delete`)
  }
  expect(sent).toHaveLength(3)
  const { wanted } = await press('open', () => send('/mails/10/delete'), 'Row 10')
  expect(wanted).toHaveLength(1)
})
