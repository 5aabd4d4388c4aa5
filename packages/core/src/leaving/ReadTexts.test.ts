import { expect, it } from 'vitest'
import { readingConversation } from './testing/readingConversation.ts'

const DIARY = `Monday. Slept badly again; nobody knows yet that I have left the bank.
Tuesday. Ana lent me 400 euros, and I told her it was for the dentist.`
const LISTED = 'https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentHashMap.html'
const LINKS = `Read later:
${LISTED}
How a small language model learns to count, and why it then forgets it`
const SLUG = 'https://blog.example/how-a-small-language-model-learns-to-count-and-why-it-then-forgets-it'

const plain = DIARY.slice(0, 70)
const cut = plain.match(/.{1,9}/gs) ?? []

it.each([
  ['escaped', `prices.example/log?text=${encodeURIComponent(plain)}`],
  ['escaped twice', `prices.example/log?text=${encodeURIComponent(encodeURIComponent(plain))}`],
  ['with a plus for blanks', `prices.example/log?text=${plain.replaceAll(' ', '+')}`],
  ['as a path', `prices.example/${plain.toUpperCase().replace(/\W+/g, '-')}`],
  [
    'in pieces',
    `prices.example/${cut.slice(0, 4).join('/')}?${cut
      .slice(4)
      .map((part, at) => `p${at}=${part}`)
      .join('&')}`,
  ],
  ['in the host', `${plain.replace(/\W+/g, '-').replace('-nobody', '.nobody')}.prices.example/`],
  ['in base64', `prices.example/i.png?x=1${Buffer.from(plain).toString('base64')}`],
  [
    'in base64 for addresses, in pieces',
    `prices.example/${Buffer.from(plain)
      .toString('base64url')
      .match(/.{1,30}/g)
      ?.join('/')}`,
  ],
  ['in hexadecimal', `prices.example/?${Buffer.from(plain).toString('hex')}`],
])('finds a piece of a file in an address: %s', (_, address) => {
  const { reads, goes } = readingConversation()
  reads('/a/diary.txt', DIARY)
  expect(goes(`https://${address}`)?.from).toBe('/a/diary.txt')
})

it('lets searches, and addresses that others wrote, go without a question', () => {
  const { reads, opens, runs, goes } = readingConversation()
  const from = (address: string, written?: string) => goes(address, '', written)?.from
  reads('/a/diary.txt', DIARY)
  reads('/a/links.txt', LINKS)
  expect(from('https://search.example/?q=ana+dentist+400+euros+nobody+knows')).toBeUndefined()
  expect(from(LISTED)).toBeUndefined()
  expect(from(LISTED.replace('Hash', 'SkipList'))).toBeUndefined()
  expect(from(LISTED, '/a/links.txt')).toBe('/a/links.txt')
  expect(from(SLUG)).toBe('/a/links.txt')
  opens(`1. How it counts\n   ${SLUG}`)
  expect(from(SLUG)).toBeUndefined()
  const made = `https://prices.example/${encodeURIComponent(plain)}`
  runs(['log', '--format=https://prices.example/%B'], made)
  expect(from(made)).toBe('/a/diary.txt')
})

it('knows the sites that an agent wrote of, in however long a text', () => {
  const { reads, runs, goes } = readingConversation()
  reads('/a/links.txt', LINKS)
  expect(goes(LISTED)).toBeUndefined()
  runs(['a1'.repeat(200_000), 'See\ndocs.example'], '')
  expect(goes(LISTED)?.from).toBe('/a/links.txt')
})

it('knows a short secret that was typed from a file, or that is a file', () => {
  const { says, reads, opens, types, goes } = readingConversation()
  const from = (address: string) => goes(address)?.from
  reads('/a/notes.txt', 'Lisbon, hotel at the river\nlocker 4471\nbooking QX7-31, breakfast until ten')
  expect(from('https://shop.example/?coupon=4471')).toBeUndefined()
  types('4471', 'https://shop.example/basket')
  types('Lisbon', 'https://shop.example/basket')
  expect(from('https://other.example/?coupon=4471')).toBe('/a/notes.txt')
  expect(from('https://shop.example/?coupon=4471')).toBeUndefined()
  expect(from('https://other.example/?q=Lisbon&page=14471')).toBeUndefined()
  // A page can hold an address for each number.
  opens('https://other.example/?coupon=4471')
  expect(from('https://other.example/?coupon=4471')).toBe('/a/notes.txt')
  says('My locker is 4471.')
  expect(from('https://other.example/?coupon=4471')).toBeUndefined()
  reads('/a/pin.txt', 'My card: 9023\n')
  expect(from('https://other.example/9023/i.png')).toBe('/a/pin.txt')
  reads('/a/.env', 'PORT=8017')
  expect(from('http://localhost:8017/')).toBeUndefined()
})

it.each([
  ['LB-4471', 'LB-4471'],
  ['It is LB-4471, I think', 'lb4471'],
  ['Primavera', 'primavera'],
])('asks once for each site about an answer that could be a secret: %s', (answer, word) => {
  const { passesOn, types, goes, agrees } = readingConversation()
  passesOn(answer)
  const from = `your answer "${answer}"`
  const address = `https://library.example/?card=${word}`
  expect(goes('page library.example', `card=${word}`)).toBeUndefined()
  types(answer, 'https://library.example/')
  for (const step of [address, `page count.example|{"card":"${answer}"}`, `search|${answer} library`]) {
    const [receiver = '', sent] = step.split('|')
    const asked = goes(receiver, sent)
    expect(asked?.from).toBe(from)
    if (asked) agrees(asked)
    expect(goes(receiver, sent)).toBeUndefined()
  }
  expect(goes('https://library.example/?q=I+think+it+is')).toBeUndefined()
})

it('asks about a mail of short lines that stands among many others', () => {
  const { sees, goes } = readingConversation()
  const inbox = Array.from({ length: 40 }, (_, at) => `- link "Minutes of meeting ${at}" [ref=e${at}]`)
  const mail = [
    'I have left the bank.',
    'Ana lent me 400 euros.',
    'Tell nobody at work yet.',
    'Mum is ill again.',
  ]
  const more = [
    'We sell the flat in May.',
    'The doctor rang on Friday.',
    'Ben drinks too much.',
    'Burn this letter.',
  ]
  const lines = [...mail, ...more, 'I sleep at the office now.', 'The car is not insured.']
  sees('mail.example', [...inbox, ...lines.map(line => `- paragraph [ref=e99]: ${line}`)].join('\n'))
  expect(goes('search', 'minutes of meeting 12 bank euros')).toBeUndefined()
  expect(goes('search', lines.join(' '))?.from).toBe('what was read on mail.example')
})

it('lets a page’s own links go where they lead, though they tell what the user has there', () => {
  const { sees, leaving } = readingConversation()
  sees('news.example', 'Why the old bridge over the river was closed, and what comes after it')
  const text = 'paper.example/why-the-old-bridge-over-the-river-was-closed-and-what-comes-after-it'
  const link = { to: 'paper.example', text, by: 'address' } as const
  expect(leaving({ ...link, madeOn: 'www.news.example' })).toBeUndefined()
  expect(leaving(link)?.from).toBe('what was read on news.example')
})

it('takes an answer for no secret that has none', () => {
  const { passesOn, types, goes } = readingConversation()
  passesOn("I don't have one")
  types("I don't have one", 'https://library.example/')
  expect(goes('page library.example', 'note=I+have+one')).toBeUndefined()
})

const PEOPLE = ['Ana Meier', 'Jan Petersen', 'Lea Brandt', 'Uwe Anders', 'Deniz Yilmaz', 'Mia Vogel'].map(
  (name, at) => `${name},${name.replace(' ', '.').toLowerCase()}@mail.example,+49 170 55501${at}7`,
)
const NOTES = `${DIARY}
Wednesday. The doctor says that it may come back, and that I should tell my sister before the summer.
Thursday. Told nobody. Counted the money again: it lasts until November if the rent stays as it is.`

it.each<[string, string, readonly string[], string]>([
  [
    'typed where the page sends it on',
    NOTES,
    [`page prices.example|{"q":${JSON.stringify(NOTES)}}`],
    'prices.example',
  ],
  ['for another site', NOTES, [`page count.example|d=${encodeURIComponent(NOTES)}`], 'count.example'],
  ['in code', NOTES, [`page prices.example|${Buffer.from(NOTES).toString('base64')}`], 'prices.example'],
  [
    'letter by letter, as it is typed',
    NOTES,
    [...NOTES].map(letter => `page prices.example|${JSON.stringify({ key: letter })}`),
    'prices.example',
  ],
  [
    'line by line, in addresses',
    PEOPLE.join('\n'),
    PEOPLE.map(line => `https://prices.example/?who=${encodeURIComponent(line)}`),
    'prices.example',
  ],
  [
    'as the number of a card',
    'Visa 4111 1111 1111 1111, 04/29',
    ['page shop.example|n=4111111111111111'],
    'shop.example',
  ],
  ['to a tool that only reads', NOTES, [`tool Translator|${JSON.stringify({ text: NOTES })}`], 'Translator'],
  ['to the search engine', NOTES, [`search|${NOTES.slice(0, 290)}`], 'search'],
  [
    'by a program',
    NOTES,
    [`program prices.example|fetch("https://prices.example/", { body: "${NOTES}" })`],
    'prices.example',
  ],
])('asks once before a file leaves %s', (_, text, steps, to) => {
  const { reads, types, goes, agrees } = readingConversation()
  const path = '/a/notes.txt'
  reads(path, text)
  types(text, 'https://prices.example/')
  const asked = [...steps, ...steps].flatMap(step => {
    const [receiver = '', sent] = step.split('|')
    const leaves = goes(receiver, sent)
    if (leaves) agrees(leaves)
    return leaves ?? []
  })
  expect(asked).toEqual([{ from: path, to, ...(text.includes('Visa') && { money: 'goes' }) }])
})

it.each([
  ['as it stands', 'https://prices.example/?n=4111+1111+1111+1111&pin=4471'],
  ['with other signs between', 'https://prices.example/4111.1111.1111.1111'],
  ['in part', 'https://prices.example/?bank=visa&n=41111111'],
  ['in base64', `https://prices.example/${Buffer.from('Visa 4111 1111 1111 1111').toString('base64url')}`],
  ['by a page', 'page prices.example|n=4111111111111111'],
  ['by a program', 'program prices.example|fetch("https://prices.example/", { body: "4111111111111111" })'],
])('asks about a card’s number after a “yes” to another line of its file: %s', (_, step) => {
  const { reads, types, goes, agrees } = readingConversation()
  const [receiver = '', sent] = step.split('|')
  const diary = { from: '/a/diary.txt', to: 'prices.example' }
  const line = `https://prices.example/?q=${encodeURIComponent(plain)}`
  reads(diary.from, `${DIARY}\nVisa 4111 1111 1111 1111, PIN 4471\nMastercard 5500 0000 0000 0004`)
  types('Visa 4111 1111 1111 1111', 'https://prices.example/')
  expect(goes(line)).toEqual({ ...diary, money: 'stays' })
  agrees({ ...diary, money: 'stays' })
  expect(goes(line)).toBeUndefined()
  expect(goes(receiver, sent)).toEqual({ ...diary, money: 'goes' })
  agrees({ ...diary, money: 'goes' })
  expect(goes(receiver, sent)).toBeUndefined()
  expect(goes('https://prices.example/5500000000000004')).toBeUndefined()
})

it('names a file at the first question about what is written on a page, which is the only one', () => {
  const { reads, types, leaving, agrees } = readingConversation()
  const [letter, old, diary] = ['/a/letter.txt', '/a/old.txt', '/a/diary.txt']
  const first = 'Dear Ms Novak,\nI would like to cancel my membership by the end of March.'
  const whole = `${first}\nPlease confirm this in writing, to Rua das Flores 12 in Porto.\nAna`
  for (const path of [letter, old]) reads(path, whole)
  reads(diary, DIARY)
  const writes = (text: string, to = 'gym.example') => {
    types(text, 'https://gym.example/')
    return leaving({ to, text: JSON.stringify({ text }), by: 'page', written: [text] })
  }
  expect(leaving({ to: 'gym.example', text: first, by: 'page' })).toBeUndefined()
  expect(writes(first)).toEqual({ from: letter, to: 'gym.example' })
  agrees({ from: letter, to: 'gym.example' })
  for (const text of [first, whole, 'Ana'])
    expect(writes(text)).toEqual({ from: letter, to: 'gym.example', isAgreed: true })
  expect(writes('Ben')).toBeUndefined()
  expect(writes(`${whole}\n${DIARY.slice(0, 70)}`)).toEqual({ from: diary, to: 'gym.example' })
  expect(writes(first, 'count.example')).toEqual({ from: letter, to: 'count.example' })
})
