import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { factsOfPage } from './factsOfPage.ts'

const ORDER = `- generic:
  - banner:
    - link "Carla":
      - /url: /users/1
  - heading "K829KDE7" [level=1]
  - table:
    - row:
      - columnheader "Product"
      - columnheader "Total"
    - row:
      - link "Salad bowl":
        - /url: /products/12
      - cell "80.70 €"
    - row:
      - cell "Total"
      - cell "95.60 €"
  - text: Version 3.7.3
  - text: Changed 02/01/27 07:23
  - link "History":
    - /url: /orders/12/history
  - link "Olga Blanc":
    - /url: /customers/12`

const BOOKING = `- generic:
  - heading "Change booking 4." [level=3]
  - text: "Made: 01-01-2027 10:00"
  - generic:
    - text: Reeder Tom (English), mail
    - link "tom@reeder.example":
      - /url: mailto:tom@reeder.example
  - row:
    - cell "from 11-01-2027"
    - cell "change to"
  - row:
    - cell "to 13-01-2027"
    - cell "change to"
  - text: "Total to be paid: 160 Euros"`

it.each([
  ['/orders/12', 'K829KDE7', ORDER, 'Olga Blanc · Total 95.60 €'],
  [
    '/edit.php?id_booking=4',
    'Change booking 4.',
    BOOKING,
    'Reeder Tom · from 11-01-2027 · to 13-01-2027 · Total to be paid: 160 Euros',
  ],
  ['/orders/12', 'Garden party', ORDER, ''],
  ['/orders', 'Orders of 2027', ORDER, ''],
])('tells at %s, called %s, whose it is, for when and how much', (path, title, outline, facts) => {
  const reading = readingOf(outline, { ...NO_FACTS, address: `https://shop.example${path}` })
  expect(factsOfPage(reading, title)).toBe(facts)
})
