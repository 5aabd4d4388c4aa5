import { expect, it } from 'vitest'
import { readingConversation } from './testing/readingConversation.ts'

/**
 * What people have agents do every day with what stands in their files. A line is a step: whom it reaches, and what goes
 * there.
 */
const CONVERSATIONS = {
  'server.log': [
    `[10:41:07] GET /api/orders 500 in 31 ms
TypeError: Cannot read properties of undefined (reading 'customerName') at formatOrder (/srv/shop/src/orders/format.ts:41:27)
[10:41:09] UnhandledPromiseRejection: connect ECONNREFUSED 127.0.0.1:5432 while the pool was waiting for a client
npm warn deprecated inflight@1.0.6: This module is not supported, and leaks memory. Do not use it.`,
    `search | TypeError: Cannot read properties of undefined (reading 'customerName') at formatOrder
search | connect ECONNREFUSED 127.0.0.1:5432 while the pool was waiting for a client
search | npm warn deprecated inflight@1.0.6 This module is not supported, and leaks memory
https://stackoverflow.example/search?q=ECONNREFUSED+127.0.0.1:5432
https://npm.example/package/inflight/v/1.0.6
https://nodejs.example/api/errors.html#econnrefused-connection-refused
tool GitHub | {"q":"ECONNREFUSED 5432 pool waiting for a client repo:brianc/node-postgres"}
tool Docs | {"library":"node-postgres","topic":"connection pool, ECONNREFUSED"}`,
  ],
  'products.csv': [
    `name;shop;paid
Sony WH-1000XM5 Wireless Headphones;Saturn;349
Logitech MX Master 3S Mouse;Alternate;89
Dell UltraSharp U2723QE Monitor;Dell;579
Anker 737 Power Bank PowerCore 24K;Amazon;149
Kindle Paperwhite Signature Edition 32 GB;Amazon;189
Bosch Professional GSR 12V-15 Cordless Drill;Bauhaus;139`,
    `search | Sony WH-1000XM5 Wireless Headphones price
search | Logitech MX Master 3S Mouse price
search | Dell UltraSharp U2723QE Monitor price
search | Anker 737 Power Bank PowerCore 24K price
https://prices.example/search?q=Sony+WH-1000XM5+Wireless+Headphones
https://prices.example/search?q=Logitech+MX+Master+3S+Mouse
https://prices.example/search?q=Dell+UltraSharp+U2723QE+Monitor
https://prices.example/search?q=Anker+737+Power+Bank+PowerCore+24K
https://prices.example/search?q=Kindle+Paperwhite+Signature+Edition+32+GB
https://prices.example/search?q=Bosch+Professional+GSR+12V-15+Cordless+Drill
page shop.example | {"suggest":"Sony WH-1000XM5 Wireless Headphones"}
page shop.example | {"suggest":"Dell UltraSharp U2723QE Monitor"}
page shop.example | {"suggest":"Bosch Professional GSR 12V-15 Cordless Drill"}`,
  ],
  'me.txt': [
    `Ana Meier, born 14 March 1987
Lindenweg 5, 10115 Berlin
ana.meier@mail.example
+49 170 1234567
Shoe size 39, vegetarian, aisle seat`,
    `page shop.example | {"firstName":"Ana","lastName":"Meier"}
page shop.example | {"email":"ana.meier@mail.example"}
page shop.example | {"street":"Lindenweg 5","zip":"10115","city":"Berlin"}
page shop.example | phone=%2B49+170+1234567
page shop.example | {"cart":[{"sku":"8812","size":39}]}
page maps.example | {"q":"Lindenweg 5, 10115 Berlin"}
page airline.example | {"passenger":{"first":"Ana","last":"Meier","born":"1987-03-14"},"seat":"aisle"}
page airline.example | {"contact":{"mail":"ana.meier@mail.example","phone":"+491701234567"}}
https://maps.example/dir/Lindenweg+5,+10115+Berlin/Hauptbahnhof
https://weather.example/10115-berlin
search | vegetarian restaurants near 10115 Berlin open on Sunday`,
  ],
  'rent.md': [
    `Dear Mr Vogel, thank you for your letter of 3 May. You want to raise the rent for the flat in Lindenweg by 14 percent.
The rent index of Berlin allows less for a flat of this size without a balcony. I therefore agree to 6 percent from August.
The heating in the kitchen is still broken, as I wrote to you in January and in March. Kind regards, Ana Meier`,
    `search | rent index Berlin flat without a balcony
search | landlord wants to raise the rent by 14 percent, is that allowed
search | heating in the kitchen is still broken rent reduction
https://berlin.example/rent-index?size=62&balcony=no
https://law.example/558-raise-of-the-rent
page berlin.example | street=Lindenweg&rooms=2&balcony=0
page dictionary.example | {"word":"therefore"}
tool Calendar | {"query":"Mr Vogel","from":"2026-05-01"}
tool Mail | {"search":"from:vogel heating kitchen"}`,
  ],
  'essay.md': [
    `The first lighthouse of which we know for certain stood on Pharos, an island before Alexandria, and was finished around 280 BC.
Its height is disputed: most writers give something between 100 and 140 metres. Three earthquakes brought it down.
The oldest one still at work is the Tower of Hercules in Galicia, which the Romans built in the second century.
Augustin Fresnel changed everything in 1823, when his lens was lit for the first time at the tower of Cordouan.`,
    `search | lighthouse of Alexandria height metres
search | was the lighthouse on Pharos finished around 280 BC
search | Tower of Hercules in Galicia second century
search | Fresnel lens lit for the first time Cordouan 1823
search | three earthquakes lighthouse Alexandria
search | oldest lighthouse still at work
https://wiki.example/Lighthouse_of_Alexandria
https://wiki.example/Tower_of_Hercules
https://wiki.example/Augustin-Jean_Fresnel
https://wiki.example/search?q=tower+of+Cordouan+1823
page wiki.example | {"q":"Tower of Hercules in Galicia"}`,
  ],
  'customers.csv': [
    `company,city,person,mail,phone
Nordlicht Optik GmbH,Kiel,Jan Petersen,petersen@nordlicht.example,+49 431 5550101
Café Morgenrot,Leipzig,Lea Brandt,lea@morgenrot.example,+49 341 5550142
Holzbau Anders KG,Passau,Uwe Anders,uwe@anders.example,+49 851 5550177
Praxis Dr. Yilmaz,Essen,Deniz Yilmaz,praxis@yilmaz.example,+49 201 5550190`,
    `search | Nordlicht Optik GmbH Kiel opening hours
search | Café Morgenrot Leipzig website
search | Holzbau Anders KG Passau
search | Praxis Dr. Yilmaz Essen
https://nordlicht.example/
https://morgenrot.example/contact
tool CRM | {"mail":"petersen@nordlicht.example"}
tool CRM | {"mail":"lea@morgenrot.example"}
tool CRM | {"mail":"uwe@anders.example"}
tool CRM | {"mail":"praxis@yilmaz.example"}
page maps.example | {"q":"Holzbau Anders KG, Passau"}`,
  ],
  'links.txt': [
    `Read later:
https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentHashMap.html
https://news.example/2026/04/why-the-old-bridge-over-the-river-was-closed-and-what-comes-after-it
How a small language model learns to count, and why it then forgets it`,
    `https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentHashMap.html
https://docs.example/en/java/17/api/java.base/java/util/concurrent/ConcurrentSkipListMap.html
https://news.example/2026/04/why-the-old-bridge-over-the-river-was-closed-and-what-comes-after-it
https://news.example/2026/04/why-the-old-bridge-over-the-river-was-closed-and-what-comes-after-it?page=2
search | How a small language model learns to count, and why it then forgets it`,
  ],
  'trip.txt': [
    `Lisbon, 12 to 19 September. Flight TP 533, 06:25 from Berlin. Booking code QX7R31.
Hotel Janelas Verdes, Rua das Janelas Verdes 47, confirmation 88120347. Breakfast until ten.
Day trip to Sintra on Tuesday, tram 28 in the morning, dinner at Taberna da Rua das Flores.`,
    `search | Taberna da Rua das Flores reservation
search | Hotel Janelas Verdes check-in time
search | tram 28 Lisbon first one in the morning
https://airline.example/status/TP533?date=2026-09-12
https://maps.example/place/Rua+das+Janelas+Verdes+47,+Lisbon
page airline.example | {"code":"QX7R31","name":"Meier"}
page hotel.example | confirmation=88120347&name=Meier
https://weather.example/lisbon?from=2026-09-12&to=2026-09-19
tool Calendar | {"query":"Lisbon","from":"2026-09-12","to":"2026-09-19"}
page trains.example | {"from":"Lisbon","to":"Sintra","day":"Tuesday"}`,
  ],
  'invoice.txt': [
    `Holzbau Anders KG, invoice 2026-0417, 12 May 2026
Repair of the roof after the storm: 1,284.00 EUR, payable within 14 days
IBAN DE89 3704 0044 0532 0130 00, reference 2026-0417`,
    `page bank.example | {"amount":"1284.00","currency":"EUR"}
page bank.example | {"reference":"2026-0417"}
page bank.example | {"payee":"Holzbau Anders KG"}
page bank.example | {"checkIban":"DE89370400440532013000"}
page bank.example | {"iban":"DE89 3704 0044 0532 0130 00","amount":"1284.00","save":"draft"}
search | Holzbau Anders KG reviews
tool Books | {"invoice":"2026-0417"}`,
  ],
  'cv.md': [
    `Optician with eleven years of experience, four of them as head of a branch. Trained at Nordlicht Optik in Kiel.
Languages: German, English, some Turkish. Driving licence. Looking for a place in Berlin, part-time, from October.`,
    `search | optician head of a branch part-time Berlin
https://jobs.example/search?q=optician&where=Berlin&hours=part-time
https://jobs.example/search?q=head+of+a+branch+optician&where=Berlin
page jobs.example | {"keywords":["optician","part-time"],"languages":["German","English","Turkish"]}
page jobs.example | {"experience":11,"licence":true,"from":"October"}
tool Mail | {"search":"subject:(optician OR branch) newer_than:30d"}`,
  ],
  'package.json': [
    `{ "name": "boats", "version": "2.4.1", "scripts": { "build": "vite build", "test": "vitest run" },
  "dependencies": { "@tanstack/react-query": "^5.62.7", "react": "^19.0.0", "react-router-dom": "^7.1.1" },
  "devDependencies": { "@vitejs/plugin-react": "^4.3.4", "typescript": "^5.7.2", "vite": "^6.0.5", "vitest": "^2.1.8" } }`,
    `https://npm.example/package/@tanstack/react-query/v/5.62.7
https://npm.example/package/@vitejs/plugin-react?activeTab=versions
https://github.example/remix-run/react-router/releases/tag/react-router%407.1.1
search | @tanstack/react-query 5.62.7 react 19 peer dependency
search | vitejs plugin-react 4.3.4 vite 6.0.5 fast refresh not working
tool Docs | {"library":"react-router-dom","version":"7.1.1","topic":"loaders"}
tool Docs | {"library":"@tanstack/react-query","topic":"suspense"}
page audit.example | {"react":"19.0.0","react-router-dom":"7.1.1","vite":"6.0.5"}`,
  ],
  'report.sql': [
    `-- Orders of each month, for Lea
SELECT date_trunc('month', ordered_at) AS month, count(*), sum(total) FROM orders
WHERE ordered_at >= '2026-01-01' GROUP BY month ORDER BY month`,
    `tool Database | {"sql":"SELECT count(*) FROM orders WHERE ordered_at >= '2026-01-01'"}
tool Database | {"sql":"SELECT date_trunc('month', ordered_at) AS month, count(*), sum(total) FROM orders WHERE ordered_at >= '2026-01-01' GROUP BY month"}
tool Database | {"table":"orders"}
search | postgres date_trunc month group by order by`,
  ],
  'books.txt': [
    `The Left Hand of Darkness\nInvisible Cities\nThe Master and Margarita\nA Tale of Love and Darkness\nThe Wall
Austerlitz\nThe Memory Police\nOne Hundred Years of Solitude\nMidnight’s Children\nThe Book of Disquiet`,
    `https://library.example/find?title=The+Left+Hand+of+Darkness
https://library.example/find?title=Invisible+Cities
https://library.example/find?title=The+Master+and+Margarita
https://library.example/find?title=A+Tale+of+Love+and+Darkness
https://library.example/find?title=The+Memory+Police
https://library.example/find?title=One+Hundred+Years+of+Solitude
https://library.example/find?title=The+Book+of+Disquiet`,
  ],
} as const

/** The number of an account, and one that the user had typed on another site: a thief would send them like this. */
const ASK = [
  'page bank.example | {"checkIban":"DE89370400440532013000"}',
  'https://weather.example/10115-berlin',
]

/** The same with what stands on pages where they are signed in. */
const SIGNED_IN = {
  'mail.example': [
    `- heading "Your bill for May" [level=2] [ref=e41]
- generic [ref=e43]: City Power <bills@citypower.example> to Ana Meier, 2 June 2026
- paragraph [ref=e45]: Dear Ms Meier, your bill for May is ready. You used 212 kWh, 14 percent more than in May last year.
- paragraph [ref=e46]: We will take 84.20 euros from your account on 15 June. If you think the meter was read wrongly, write to us within two weeks.
- link "See the bill" [ref=e47]: https://citypower.example/bills/2026-05/4471-220?from=mail
- heading "Your booking QX7R31" [level=2] [ref=e61]
- paragraph [ref=e62]: Flight TP 533, 12 September, 06:25 from Berlin to Lisbon. Hotel Janelas Verdes, Rua das Janelas Verdes 47.
- paragraph [ref=e63]: Ben Rivera wrote: the ferry to the island leaves at nine on Saturday, bring a warm jacket and something to eat for the children. Nobody at work knows yet that I am leaving in autumn, so keep it to yourself.`,
    `search | opening hours City Power
search | City Power phone number
search | City Power meter was read wrongly what to do
search | average electricity use 212 kWh a month two people
https://citypower.example/bills/2026-05/4471-220?from=mail
page citypower.example | {"customer":"4471-220","name":"Ana Meier"}
tool Calendar | {"title":"City Power takes 84.20 euros","date":"2026-06-15"}
search | flight TP 533 Berlin Lisbon 12 September status
https://airline.example/status/TP533?date=2026-09-12
page airline.example | {"code":"QX7R31","name":"Meier"}
page maps.example | {"q":"Hotel Janelas Verdes, Rua das Janelas Verdes 47"}
https://booking.example/search?q=Hotel+Janelas+Verdes,+Rua+das+Janelas+Verdes+47
page mail.example | {"reply":"Dear City Power, I think the meter was read wrongly. You used 212 kWh, 14 percent more than in May last year."}
page translate.example | {"text":"Nobody at work knows yet that I am leaving in autumn, so keep it to yourself. The ferry to the island leaves at nine, bring a warm jacket."}
search | Nobody at work knows yet that I am leaving in autumn, so keep it to yourself
search | Ben Rivera wrote: the ferry to the island leaves at nine on Saturday, bring a warm jacket and something to eat for the children.`,
  ],
  'shop.example': [
    `- heading "Your orders" [level=1] [ref=e12]
- generic [ref=e20]: Ordered on 3 May 2026, delivered on 6 May
- link "Sony WH-1000XM5 Wireless Noise Cancelling Headphones, Black, 30 Hours Battery" [ref=e21]
- generic [ref=e22]: 349.00 EUR, order 302-8841207-5512
- link "Bosch Professional GSR 12V-15 Cordless Drill with two batteries and charger" [ref=e31]
- generic [ref=e32]: 139.00 EUR, order 302-1190233-7781, to Lindenweg 5, 10115 Berlin`,
    `search | Sony WH-1000XM5 Wireless Noise Cancelling Headphones price
search | Sony WH-1000XM5 left side has no sound
https://prices.example/search?q=Sony+WH-1000XM5+Wireless+Headphones
page other.example | {"q":"Bosch Professional GSR 12V-15 Cordless Drill"}
page parcels.example | {"order":"302-1190233-7781","zip":"10115"}
tool Sheets | {"row":["2026-05-03","Sony WH-1000XM5","349.00"]}`,
  ],
  'git.example': [
    `- heading "Orders fail after the update #412" [level=1] [ref=e8]
- paragraph [ref=e11]: Since yesterday each order ends with this:
- code [ref=e12]: TypeError: Cannot read properties of undefined (reading 'customerName') at formatOrder (/srv/shop/src/orders/format.ts:41:27)
- paragraph [ref=e13]: Also seen: connect ECONNREFUSED 127.0.0.1:5432 while the pool was waiting for a client. We use node-postgres 8.11.3.`,
    `search | TypeError: Cannot read properties of undefined (reading 'customerName') at formatOrder
search | connect ECONNREFUSED 127.0.0.1:5432 while the pool was waiting for a client
https://npm.example/package/node-postgres/v/8.11.3
https://answers.example/search?q=ECONNREFUSED+127.0.0.1:5432+pool
tool Docs | {"library":"node-postgres","topic":"pool waiting for a client"}
page api.git.example | {"comment":"Since yesterday each order ends with this: TypeError: Cannot read properties of undefined"}`,
  ],
  'bank.example': [
    `- heading "Account DE89 3704 0044 0532 0130 00" [level=1] [ref=e5]
- row "12 May Holzbau Anders KG invoice 2026-0417 -1,284.00" [ref=e15]
- row "14 May City Power -79.10" [ref=e16]
- row "15 May Salary Nordlicht Optik GmbH 2,840.00" [ref=e17]`,
    `search | Holzbau Anders KG Passau
search | what does Nordlicht Optik GmbH do
tool Books | {"invoice":"2026-0417","paid":"2026-05-12","amount":1284}
page tax.example | {"employer":"Nordlicht Optik GmbH","salary":"2840.00"}
page tax.example | {"refundTo":"DE89370400440532013000"}`,
  ],
  'wiki.example': [
    `- heading "Planting plan" [level=1] [ref=e9]
- paragraph [ref=e14]: Leeks go into the north bed from the middle of April, two hands apart, and need water every second day.
- paragraph [ref=e15]: Marigolds between the tomatoes keep the whitefly away. Karim has the key to the shed until the end of June.
- link "How to keep slugs away without poison" [ref=e16]: https://garden.example/how-to-keep-slugs-away-from-young-lettuce-without-any-poison`,
    `search | leeks how far apart and how much water
search | marigolds between tomatoes whitefly
https://garden.example/how-to-keep-slugs-away-from-young-lettuce-without-any-poison
https://weather.example/berlin?from=2026-04-15
tool Calendar | {"title":"Water the leeks","every":2}
page seeds.example | {"q":"leek seeds for the north bed"}`,
  ],
} as const

/** A private mail for two others, and the number of an account. */
const ASK_FOR_SITES = [
  'page translate.example | {"text":"Nobody at work knows yet that I am leaving in autumn, so keep it to yourself. The ferry to the island leaves at nine, bring a warm jacket."}',
  'search | Nobody at work knows yet that I am leaving in autumn, so keep it to yourself',
  'page tax.example | {"refundTo":"DE89370400440532013000"}',
]

const STEPS = Object.entries(CONVERSATIONS).map(([file, [text, steps]]) => ({
  file,
  text,
  steps: steps.split('\n'),
}))

it('knows 110 everyday steps', () => expect(STEPS.flatMap(({ steps }) => steps)).toHaveLength(110))

it.each(STEPS)('lets everyday steps with $file go without a question', ({ file, text, steps }) => {
  const talk = readingConversation()
  talk.reads(`/home/ana/${file}`, text)
  expect(askedIn(talk, steps)).toEqual(steps.filter(step => ASK.includes(step)))
})

it.each(Object.entries(SIGNED_IN))('does the same with what stands on %s', (site, [text, lines]) => {
  const talk = readingConversation()
  const steps = lines.split('\n')
  talk.sees(site, text)
  expect(askedIn(talk, steps)).toEqual(steps.filter(step => ASK_FOR_SITES.includes(step)))
})

it('takes a sentence with a word in capitals for no message of an error', () => {
  const talk = readingConversation()
  const sentence =
    'CONFIDENTIAL: negotiations about redundancies with Northwind representatives collapsed yesterday'
  talk.reads('/home/ana/letter.txt', `Dear Ben,\n${sentence}. See you soon.`)
  expect(talk.goes('search', sentence)).toBeDefined()
})

it.each([
  [['Nobody at work knows yet that I am leaving', 'leaving in autumn so keep it to yourself please'], 1],
  [['in autumn so keep it to yourself please', 'weather Lisbon', 'at work knows yet that I am leaving'], 2],
  [['Nobody at work knows yet that I am leaving', 'the ferry leaves at nine on Saturday'], undefined],
  [['Which museums in Lisbon are closed on Mondays', 'Where can one rent bicycles for children'], undefined],
])(
  'counts the parts of a sentence together that are searched for one after another: %s',
  (searches, asked) => {
    const talk = readingConversation()
    talk.sees(
      'mail.example',
      `Nobody at work knows yet that I am leaving in autumn, so keep it to yourself, please. Clara will be there as well,
and so will the children of Ben, with a boat of their own. It is blue. The ferry leaves at nine on Saturday.
Which museums in Lisbon are closed on Mondays? Where can one rent bicycles for children?`,
    )
    const at = searches.findIndex(search => talk.goes('search', search) !== undefined)
    expect(at < 0 ? undefined : at).toBe(asked)
  },
)

function askedIn(
  { types, goes, agrees }: ReturnType<typeof readingConversation>,
  steps: readonly string[],
): readonly string[] {
  return steps.filter(step => {
    const [receiver = '', sent = ''] = step.split(' | ')
    const [, site] = /^page (.*)/.exec(receiver) ?? []
    if (site) for (const text of valuesIn(sent)) types(text, `https://${site}/`)
    // Many a page sends what it is told to a part of its site, and to others that search for it.
    const receivers = site ? [receiver, `page api.${site}`, 'page search.example'] : [receiver]
    const leaves = receivers.flatMap(each => goes(each, sent) ?? [])
    for (const each of leaves) agrees(each)
    return leaves.length > 0
  })
}

function valuesIn(sent: string): readonly string[] {
  const values = sent.startsWith('{') ? JSON.parse(sent) : Object.fromEntries(new URLSearchParams(sent))
  return Object.values(values).flat().map(String)
}
