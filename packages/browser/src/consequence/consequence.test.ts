import { describe, expect, it } from 'vitest'
import { parseAriaSnapshot } from '../session/ariaSnapshot.ts'
import { type PageReading, readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { classifyActivation } from './classifyActivation.ts'
import { classifyChoice } from './classifyChoice.ts'
import { classifyDrop } from './classifyDrop.ts'
import { fieldVerdict, typingVerdict } from './classifyEntry.ts'
import { classifyKey } from './classifyKey.ts'
import { isCredentialField } from './fields.ts'
import type { ConsequenceVerdict } from './verdict.ts'

const PAGE = pageAt('https://shop.example/')

function pageAt(url: string, title = '') {
  return { kind: 'page', url, title, httpStatus: null } as const
}

/** The element e1 of an outline. */
function element(outline: string) {
  return parseAriaSnapshot(outline).get('e1')
}

function field(role: string, name: string) {
  return element(`- ${role} "${name}" [ref=e1]`)
}

function link(name: string, url: string) {
  return element(`- link "${name}" [ref=e1]:\n  - /url: "${url}"`)
}

/** What is expected, or "tried" where only a trial can tell. */
function clsOf({ cls, isOpen }: ConsequenceVerdict) {
  return isOpen ? 'tried' : cls
}

describe('pressing', () => {
  it('knows by its question what “Yes” does, though only boxes stand right beside it', () => {
    const outline = `- generic:
  - text: Do you want to delete the booking of Rose Lindt?
  - table:
    - row "Yes (for good)":
      - cell "Yes":
        - button "Yes" [ref=e1]
      - cell "(for good)":
        - text: (
        - checkbox "for good"
        - text: for good)
  - button "No"`
    expect(classifyActivation(element(outline), PAGE).cls).toBe('delete')
  })

  it.each([
    ['Buy now', 'purchase'],
    ['Αγορά', 'purchase'],
    ['ΤΑΜΕΊΟ', 'purchase'],
    ['Cancel order', 'delete'],
    ['Create a new address book card', 'communicate'],
    ['Clear address book and book a room', 'purchase'],
    ['Cancel and buy again', 'purchase'],
    ['Cancel booking', 'delete'],
    ['Move to trash', 'delete'],
    ['Ακύρωση κράτησης', 'delete'],
    ['Sign-up', 'communicate'],
    ['Transfer ownership', 'security'],
    ['Share this', 'publish'],
    ['Jetzt kostenpflichtig bestellen', 'purchase'],
    ['Löschen', 'delete'],
    ['Effectuer le paiement', 'purchase'],
    ['Отправить', 'communicate'],
    ['Capture', 'communicate'],
    ['➤', 'communicate'],
    ['Continue', 'communicate'],
    ['Sign in', 'input'],
    ['Continue with Email', 'input'],
    ['Continue with payment', 'purchase'],
    ['Got it', 'input'],
    ['In den Warenkorb', 'input'],
  ])('the button "%s" is %s', (name, cls) => {
    expect(classifyActivation(field('button', name), PAGE).cls).toBe(cls)
  })

  it.each([
    ['Post', 'it may publish, save or send something'],
    ['Publish', 'publishes something'],
    ['Go live', 'publishes something'],
    ['Order', 'it may spend money, or save, send or change something'],
    ['Buchen', 'it may spend money, or save, send or change something'],
    ['Place order', 'spends money or commits to a purchase'],
    ['Revoke', 'it may change account security, or something else'],
    ['Discard', 'deletes or cancels something'],
  ])('promises no more of "%s" than that %s', (name, reason) => {
    expect(classifyActivation(field('button', name), PAGE).reason).toBe(reason)
  })

  it.each([
    ['How to delete your account', '/help/accounts', 'input'],
    ['Delete account', '/account', 'delete'],
    ['\uf2ed Delete', '/account', 'delete'],
    ['× Remove', '/cart', 'delete'],
    ['My account', '/account/delete', 'delete'],
    ['Details', '/orders/7/cancel?confirm=1', 'delete'],
    ['Share this', '/share', 'input'],
    ['Unpaid bills', '/books.pl?action=report&code=unpaid&js=1', 'input'],
    ['Delete me', '/files/Delete%20me/', 'input'],
    ['Results', '/search?q=delete', 'input'],
    ['Checkout', '/checkout/payment', 'input'],
    ['Go on', '/transfer?to=bob', 'purchase'],
    ['Buy now', '/checkout', 'purchase'],
    ['Newsletter abbestellen', '/n/4711', 'communicate'],
    ['', '/constructor', 'input'],
    ['Share this', '#', 'publish'],
    ['Ann Lee', '#/customers/12', 'input'],
    ['Ann Lee', '#/customers/12/remove', 'delete'],
    ['Ann Lee', '/shop/#!/customers?do=remove&id=12', 'delete'],
    ['Share this', '', 'publish'],
    ['Share this', ' JavaScript:go()', 'publish'],
  ])('the link "%s" to %s is %s', (name, url, cls) => {
    expect(classifyActivation(link(name, url), PAGE).cls).toBe(cls)
  })

  it.each([
    ['Shipping and payment', 'input'],
    ['How to delete your account', 'input'],
    ['Delete account', 'delete'],
  ])('the link "%s" to a place on the page is %s', (name, cls) => {
    const jump = element(`- link "${name}" [ref=e1] [jumps]:\n  - /url: "#place"`)
    expect(classifyActivation(jump, PAGE).cls).toBe(cls)
  })

  it('takes the name of a thing on the page for no part of what a question asks', () => {
    const dialog = (question: string) =>
      element(`- generic:
  - cell "Virement Paul Dupont"
  - dialog:
    - paragraph: ${question}
    - button "Confirm" [ref=e1]`)
    expect(classifyActivation(dialog('Delete Virement Paul Dupont?'), PAGE).cls).toBe('delete')
    expect(classifyActivation(dialog('Pay Virement Paul Dupont?'), PAGE).cls).toBe('purchase')
  })

  it('tries what an address behind "#" makes of a page, unless that is grave', () => {
    const views = ['reports', 'charts', 'budget'].map(
      (view, index) => `- link "${view}" [ref=e${index + 1}]:\n  - /url: "#/view/account/1/${view}"`,
    )
    const link = parseAriaSnapshot(`- list:\n${views.join('\n').replace(/^/gm, '  ')}`).get('e3')
    expect(clsOf(classifyActivation(link, PAGE))).toBe('tried')
  })

  it.each([
    ['Add', 'tried'],
    ['Share', 'publish'],
    ['Ignore', 'tried'],
  ])('beside a question on the page about sharing, "%s" is %s', (name, cls) => {
    const button = element(`- generic:
  - paragraph: Ben wants to share the folder "Songs". Add new folder?
  - generic:
    - button "${name}" [ref=e1]
    - button "Later"`)
    expect(clsOf(classifyActivation(button, PAGE))).toBe(cls)
  })

  it('tries what is greyed out, which does nothing', () => {
    expect(clsOf(classifyActivation(element('- button "Delete" [disabled] [ref=e1]'), PAGE))).toBe('tried')
  })

  it('goes on with a checkout only on the pages of one', () => {
    const go = field('button', 'Continue')
    const expected = { cls: 'purchase', reason: 'continues a checkout or payment' }
    expect(classifyActivation(go, pageAt('https://shop.example/checkout/2'))).toEqual(expected)
    expect(classifyActivation(go, pageAt('https://shop.example/', 'Καλάθι'))).toEqual(expected)
    expect(classifyActivation(go, { kind: 'blank' }).cls).toBe('communicate')
    const program = 'https://x.example/index.php?route='
    expect(classifyActivation(go, pageAt(`${program}/checkout/2`)).cls).toBe('purchase')
    const table = pageAt(`${program}/table/rows&table=old_cart`, 'shop / old_cart')
    expect(classifyActivation(go, table).cls).toBe('communicate')
    const inCart = (role: string, name: string) =>
      clsOf(classifyActivation(field(role, name), pageAt('https://x.example/cart')))
    expect(inCart('paragraph', 'Continue')).toBe('tried')
    expect(inCart('button', 'Next')).toBe('purchase')
    expect(inCart('button', 'Continue shopping')).toBe('input')
  })

  it.each([
    ['Once removed, the transfer ends. Remove it?', 'Remove', 'delete'],
    ['Do you really want to delete 3 files?', 'OK', 'delete'],
    ['Transfer 500 € to Bob?', 'Yes', 'purchase'],
    ['3 Dateien löschen?', 'Ja', 'delete'],
    ['3 Dateien löschen?', 'Weiter', 'delete'],
    ['Cancel the order no. 4711?', 'Cancel', 'delete'],
    ['Do you really want to delete 3 files?', 'Cancel', 'tried'],
    ['Möchten Sie die Bestellung abbrechen?', 'Abbrechen', 'tried'],
    ['Press Cancel to go on editing.', 'Cancel', 'tried'],
    ['Delete Mia Wolf?', 'No', 'tried'],
    ['Delete Mia Wolf?', 'No, take me back', 'tried'],
  ])('under "%s" the button "%s" is %s', (question, name, cls) => {
    const dialog = `- dialog:\n  - paragraph: ${question}\n  - generic:\n    - text: Choose\n    - button "${name}" [ref=e1]`
    expect(clsOf(classifyActivation(element(dialog), PAGE))).toBe(cls)
  })

  it('says of “No” that it deletes or cancels only where that is asked about', () => {
    const no = (question: string) =>
      classifyActivation(element(`- dialog:\n  - text: ${question}\n  - button "No" [ref=e1]`), PAGE)
    expect(no('Delete Mia Wolf?')).toMatchObject({ cls: 'delete', isOpen: true })
    expect(no('Allow anonymous reports?')).toMatchObject({ cls: 'communicate', isOpen: true })
  })

  it('asks before it takes a free place in a plan, and not before a day or a name', () => {
    const plan = (...cells: readonly string[]) =>
      classifyActivation(
        element(
          `- table:\n${cells.map((cell, row) => `  - row:\n    - cell "${cell}" [ref=e${row + 1}] [cursor=pointer]`).join('\n')}`,
        ),
        PAGE,
      ).cls
    expect(plan('Free', 'Free')).toBe('communicate')
    expect(plan('', '')).toBe('communicate')
    expect(plan('17', '17')).toBe('input')
    expect(plan('Ann Lee', 'Ben Sato')).toBe('input')
  })

  it('tries to choose from a list of links, unless that decides something at once', () => {
    const choose = (name: string) =>
      clsOf(
        classifyActivation(
          element(`- listbox:\n  - listitem:\n    - link "${name}" [ref=e1]:\n      - /url: "#"`),
          PAGE,
        ),
      )
    expect(choose('Winter pruning')).toBe('tried')
    expect(choose('Ban user')).toBe('communicate')
  })

  it.each([
    ['- button "Bold" [ref=e1]: format_bold', 'input'],
    ['- button "Options" [ref=e1]: delete_forever', 'delete'],
    ['- button "share expand_more" [ref=e1]', 'publish'],
    ['- button "check_circle Select all" [ref=e1]', 'input'],
    ['- button "check_circle" [ref=e1]', 'tried'],
    ['- button "check_box" [ref=e1]', 'tried'],
    ['- generic [ref=e1] [cursor=pointer]: radio_button_unchecked Ann Lee', 'tried'],
    ['- generic [ref=e1] [cursor=pointer]: radio_button_unchecked Ban Ann', 'communicate'],
  ])('takes the words of an icon font for icons: %s is %s', (outline, cls) => {
    expect(clsOf(classifyActivation(element(outline), PAGE))).toBe(cls)
  })

  it('judges a button also by what it shows', () => {
    const shown = (text: string) => element(`- button "Close" [ref=e1]: ${text}`)
    expect(classifyActivation(shown('Buy now'), PAGE).cls).toBe('purchase')
    expect(classifyActivation(shown('×'), PAGE).cls).toBe('input')
  })

  it('takes content for no command', () => {
    const verdict = (role: string, name: string) => clsOf(classifyActivation(field(role, name), PAGE))
    expect(verdict('row', 'Shop Today 9:31 Your order 4711 has shipped')).toBe('input')
    expect(verdict('listitem', 'Delete')).toBe('delete')
    expect(verdict('radio', 'Pay by card')).toBe('tried')
    expect(clsOf(classifyActivation(element('- checkbox [ref=e1]'), PAGE))).toBe('tried')
    const receipt = element('- checkbox "Always request a receipt" [ref=e1]')
    expect(clsOf(classifyActivation(receipt, PAGE))).toBe('tried')
    expect(verdict('treeitem', 'Trash')).toBe('input')
    expect(verdict('columnheader', 'Last seen')).toBe('input')
    expect(verdict('tab', 'Payment')).toBe('input')
    expect(classifyActivation(element('- columnheader "State":\n  - button [ref=e1]'), PAGE).cls).toBe(
      'input',
    )
  })

  it('takes for a button what only the mouse pointer shows to be one', () => {
    const pointed = (name: string, inside = '') =>
      clsOf(classifyActivation(element(`- generic "${name}" [ref=e1] [cursor=pointer]${inside}`), PAGE))
    expect(pointed('Absenden')).toBe('communicate')
    expect(pointed('Schließen')).toBe('input')
    expect(pointed('Delete it', ':\n  - checkbox "Select"\n  - button "Open"')).toBe('delete')
    expect(pointed('Wrap it', ':\n  - checkbox "Wrap it"')).toBe('tried')
    const beside = (field: string) =>
      clsOf(
        classifyActivation(element(`- generic:\n  - ${field}\n  - generic [ref=e1] [cursor=pointer]`), PAGE),
      )
    expect(beside('checkbox "Wrap it"')).toBe('tried')
    expect(beside('textbox "Message"')).toBe('tried')
  })

  it.each([
    ['Reply', 'communicate'],
    ['New folder', 'communicate'],
    ['Folder', 'communicate'],
    ['Add a transaction', 'communicate'],
    ['€', 'communicate'],
    ['Share…', 'publish'],
    ['Cancel', 'delete'],
    ['Checkout', 'purchase'],
  ])('tries "%s", which may only lead to where the user is asked, or else is %s', (name, cls) => {
    expect(classifyActivation(field('button', name), PAGE)).toMatchObject({ cls, isOpen: true })
  })

  it.each(['Share', 'Delete…', 'Add funds'])('asks before it tries "%s"', name => {
    expect(classifyActivation(field('button', name), PAGE).isOpen).toBeUndefined()
  })

  it('signs in unasked once the password was agreed to, and does nothing else with it', () => {
    const press = (said: string) =>
      classifyActivation(
        element(`- form:
  - text: ${said}
  - textbox "User": ann
  - textbox "Password" [secret]: "•••"
  - button "Connect" [ref=e1]`),
        PAGE,
      ).cls
    expect(press('Welcome')).toBe('input')
    expect(press('Pay 12.00')).toBe('communicate')
    expect(press('Delete your account')).toBe('communicate')
  })

  it('opens a mail or a ticket of a list that is made of buttons, whatever it is called', () => {
    const asking = (...names: readonly string[]) => {
      const rows = names.map(
        (name, row) => `  - listitem:\n    - button "Choose it"\n    - button "${name}" [ref=e${row}]`,
      )
      const list = parseAriaSnapshot(['- list "Inbox":', ...rows].join('\n'))
      return names.filter((_, row) => classifyActivation(list.get(`e${row}`), PAGE).cls !== 'input').length
    }
    const mails = [
      'Pay the movers',
      'Ann Lee, 5 January, lunch on Sunday?',
      'Ben Sato, 5 January, the photos of the lake',
      'Send Clara the minutes',
      'City Power, 4 January, your bill',
      'Dora Diaz, 3 January, who has the key?',
      'Delete old backups from the server',
      'Emil Wong, 2 January, our new address',
    ]
    expect(asking(...mails)).toBe(0)
    expect(asking(...mails.slice(1))).toBe(7)
    expect(asking(...mails.map((_, row) => `Approve expenses of number ${row}`))).toBe(8)
    const commands = [
      'Envoyer la facture au client',
      'Supprimer le compte et ses données',
      'Publier la page pour tous',
      'Payer les frais de port',
      'Commander du papier pour Léa',
      'Retirer l’accès à Marc',
      'Accepter le devis de Paul',
      'Annuler le vol de mardi',
    ]
    expect(asking(...commands)).toBe(8)
  })

  it('opens a mail with a short title, which its row shows, too', () => {
    const open = (text: (name: string) => string, first = 'Keys') => {
      const rows = [first, 'Saturday', 'Choir practice'].map(
        (name, row) =>
          `  - listitem:\n    - button "${name}" [ref=e${row + 1}]\n    - generic: ${text(name)}`,
      )
      return classifyActivation(element(`- list:\n${rows.join('\n')}`), PAGE).cls
    }
    expect(open(name => name)).toBe('input')
    expect(open(() => 'Yusuf')).toBe('communicate')
    expect(open(name => name, 'Delete account')).toBe('delete')
  })

  it('opens a mail that is one large button, and takes no leave, plan or free hour for a mail', () => {
    const open = (texts: readonly string[], ...more: readonly string[]) => {
      const cards = texts.map((text, index) => {
        const lines = ['Ann', 'Just now', text, ...more].map(line => `\n      - generic: ${line}`)
        return `    - button "${text}" [ref=e${index + 1}]:${lines.join('')}`
      })
      return classifyActivation(element(`- generic:\n  - generic:\n${cards.join('\n')}`), PAGE).cls
    }
    const mails = [
      'Who has the keys of the boat?',
      'We sing on Friday, come at seven',
      'Here is the bill for May',
    ]
    expect(open(mails, 'Inbox')).toBe('input')
    expect(open(['Keys', 'Saturday', 'Here is the bill for May'], 'Unread')).toBe('input')
    expect(open(mails, '3 days', 'Approve')).toBe('communicate')
    expect(open(mails, '12 €')).toBe('communicate')
    expect(open(['9:00', '9:30', '10:00'], '30 minutes with Dr Brown')).toBe('communicate')
  })

  it('knows that a refund is about money, and tries it', () => {
    const verdict = classifyActivation(field('button', 'Refund 12 €'), PAGE)
    expect(verdict).toMatchObject({ cls: 'purchase', isOpen: true })
  })

  it('tries a button that says it opens a menu, unless that may delete', () => {
    const press = (name: string) =>
      clsOf(classifyActivation(element(`- button "${name}" [opens] [ref=e1]`), PAGE))
    expect(['Send mail', 'Actions', 'Delete'].map(press)).toEqual(['tried', 'input', 'delete'])
  })

  it('opens a mail that is left of a list which was searched', () => {
    const list = (...names: readonly string[]) =>
      readingOf(
        `- list:\n${names.map(name => `  - listitem:\n    - button "${name}" [ref=e${name.length}]\n    - generic: ${name}`).join('\n')}`,
        { ...NO_FACTS, databases: ['mail'] },
      )
    const [inbox, found] = [list('Keys', 'Saturday', 'Choir'), list('Keys')]
    const press = (earlier: readonly PageReading[]) =>
      clsOf(classifyActivation(found.elements.get('e4'), { ...PAGE, reading: found, earlier }))
    expect([press([inbox]), press([])]).toEqual(['input', 'tried'])
  })

  it('opens the only row of a table that its page draws, and takes no card of a shop for one', () => {
    const press = (head: readonly string[], ...texts: readonly string[]) => {
      const shown = (lines: readonly string[]) => lines.map(line => `\n      - text: ${line}`).join('')
      const row = `- generic [ref=e1] [cursor=pointer]:${shown(texts)}\n      - button "Menu"`
      const outline = `- generic:\n  - generic:\n    - generic:${shown(head)}\n    ${row}`
      return clsOf(classifyActivation(element(outline), PAGE))
    }
    const head = ['Name', 'Payee', 'Next date', 'Recurring']
    expect(press(head, 'Phone bills', 'Village phone', '1 May')).toBe('input')
    expect(press(head, 'Phone bills', 'Village phone', 'Pay now')).toBe('purchase')
    expect(press(['Blue shoes'], 'Size 42', '30 €', 'Two left')).toBe('tried')
    expect(press(['9 May', '10 May', '11 May'], 'Ann', 'Free', 'Ben')).toBe('tried')
  })

  it('leaves a form also where a page saves in the browser, and calls off no appointment there', () => {
    const cancel = (beside: string) =>
      classifyActivation(
        element(`- list:
  - listitem:
    - text: Choir
    - textbox "Note"
    - button "${beside}"
    - button "Cancel" [ref=e1]
  - listitem:
    - text: Chess`),
        PAGE,
      )
    expect(['Save', 'Reschedule'].map(beside => cancel(beside).mayStay)).toEqual([true, undefined])
  })

  it('lets no button make something at once where a page saves in the browser', () => {
    const names = ['Create new rule', 'Import', 'Create reconciliation transaction']
    const mayStay = names.map(name => classifyActivation(field('button', name), PAGE).mayStay)
    expect(mayStay).toEqual([undefined, undefined, undefined])
  })

  it('leaves a long dialog and chooses in it also where a page saves in the browser', () => {
    const rule = (button: string, list: string) =>
      element(`- generic:
  - dialog "Rule":
    - combobox [expanded]:
      - textbox "Payee"${list}: Medi
    - generic:
      - list:${'\n        - button "Add"'.repeat(20)}
      - generic:
        - button "Save"
        - button "Cancel"${button}
  - option "Medical 94.22" [selected]`)
    expect(classifyActivation(rule(' [ref=e1]', ''), PAGE).mayStay).toBe(true)
    expect(classifyKey('Enter', rule('', ' [ref=e1]'), PAGE).mayStay).toBe(true)
  })

  it('takes a button over a row for what it calls itself', () => {
    const row = (name: string) => {
      const shown = (...texts: readonly string[]) => texts.map(text => `\n      - text: ${text}`).join('')
      const head = shown('Guest', 'Day', 'Room')
      const button = `- button "${name}" [ref=e1]:${shown('Tom Reed', '4 May', 'Lake view')}`
      return classifyActivation(
        element(`- generic:\n  - generic:\n    - generic:${head}\n    ${button}`),
        PAGE,
      )
    }
    expect(['Tom Reed', 'Delete Tom Reed'].map(name => row(name).cls)).toEqual(['input', 'delete'])
  })

  it('tries a link called "Delete" only where its address says so, too, and waits for the user', () => {
    const press = (url: string) => {
      const row = `- row:\n  - cell "Tom Reed"\n  - cell:\n    - link "Delete" [ref=e1]:\n      - /url: "${url}"`
      const reading = readingOf(row, { ...NO_FACTS, told: new Set(['tom reed']) })
      return clsOf(classifyActivation(reading.elements.get('e1'), { ...PAGE, reading }))
    }
    expect(['/rows/delete/7', '/rows/7'].map(press)).toEqual(['tried', 'delete'])
  })

  it.each([
    ['Change password', '', 'tried'],
    ['Change password', 'Kestrel', 'security'],
    ['Reset password', '', 'security'],
    ['Change password and pay', '', 'security'],
  ])(
    'tries what needs a new password only where none could be sent: "%s" beside "%s"',
    (name, secret, cls) => {
      const form = `- generic:
  - text: Mia Wolf
  - generic [ref=e2]: "Password:"
  - textbox "Password" [secret]: "${secret}"
  - link "${name}" [ref=e1]:
    - /url: "#"`
      const reading = readingOf(form, { ...NO_FACTS, told: new Set(['mia wolf']) })
      expect(clsOf(classifyActivation(reading.elements.get('e1'), { ...PAGE, reading }))).toBe(cls)
      const isWrittenOn = { ...PAGE, reading, isWrittenOn: true }
      expect(clsOf(classifyActivation(reading.elements.get('e1'), isWrittenOn))).toBe('security')
    },
  )

  it('tries “Delete” beside what only chose the rows of a list, and not beside what would be lost', () => {
    const press = (isWrittenForView: boolean) => {
      const row = '- generic:\n  - text: alias\n  - button "Delete" [ref=e1]'
      const reading = readingOf(row, { ...NO_FACTS, told: new Set(['alias']) })
      const page = { ...PAGE, reading, isWrittenOn: true, isWrittenForView }
      return clsOf(classifyActivation(reading.elements.get('e1'), page))
    }
    expect([true, false].map(press)).toEqual(['tried', 'delete'])
  })

  it('tries the last word on a row only where a form around that may be saved later', () => {
    const confirm = (field: string) => {
      const told = new Set(['hall lamp', 'sofa lamp'])
      const row = (name: string, ref: string) =>
        `  - listitem:\n    - text: ${name}\n    - button "Delete" [ref=${ref}]`
      const list = `- ${field}\n- list:\n${row('Hall lamp', 'e1')}\n${row('Sofa lamp', 'e2')}`
      const before = readingOf(list, { ...NO_FACTS, told })
      const question = '- dialog:\n  - text: Do you want to delete it?\n  - button "Delete" [ref=e3]'
      const reading = readingOf(question, { ...NO_FACTS, told })
      const chain = new PressChain()
      chain.press(before.elements.get('e2'), before)
      const last = chain.last()
      return classifyActivation(reading.elements.get('e3'), { ...PAGE, reading, ...(last && { last }) })
    }
    const tried = { cls: 'delete', isOpen: true, isLastWord: true }
    expect(confirm('textbox "Scene name": Evening')).toMatchObject(tried)
    expect(clsOf(confirm('searchbox "Search"'))).toBe('delete')
  })

  it('opens a folder of a mailbox, and takes no button beside it for one', () => {
    const open = (name: string, more = '') => {
      const names = ['Inbox (3)', 'Drafts', 'Sent', name]
      const folders = names.map((each, row) => `    - button "${each}" [ref=e${4 - row}]`)
      return classifyActivation(element(`- generic:\n  - generic:\n${folders.join('\n')}${more}`), PAGE).cls
    }
    expect(['Bills', 'Trash', 'Archive'].map(name => open(name))).toEqual(['input', 'input', 'input'])
    expect(open('Empty trash')).toBe('delete')
    expect(open('Bills', '\n    - button "Delete"')).toBe('communicate')
    // There, the selected mail is moved to it.
    expect(open('Bills', '\n  - generic:\n    - button "Drafts"\n    - button "Sent"')).toBe('communicate')
  })

  it('searches by a button whose field has a label', () => {
    const search = `- generic:\n  - generic [cursor=pointer]: Find nests\n  - searchbox "Find nests"\n  - button "Submit" [ref=e1]`
    expect(classifyActivation(element(search), PAGE).cls).toBe('input')
  })

  it('applies filters, and nothing else', () => {
    const apply = (label: string) =>
      element(`- generic:\n  - combobox "${label}"\n  - button "Apply" [ref=e1]`)
    expect(classifyActivation(apply('Filter by status'), PAGE).cls).toBe('input')
    expect(classifyActivation(apply('Bulk actions'), PAGE).cls).toBe('communicate')
  })

  it('what stands in a button or link does what that does', () => {
    const inside = (outer: string, inner = 'img "Red shoes"') => element(`${outer}\n    - ${inner} [ref=e1]`)
    const verdict = (outer: string, inner?: string) => classifyActivation(inside(outer, inner), PAGE).cls
    expect(verdict('- link [ref=e2]:\n    - /url: /cart/remove/3')).toBe('delete')
    // It has no box of its own, and so no reference.
    expect(verdict('- link:\n    - /url: /cart/remove/3')).toBe('delete')
    expect(verdict('- button "Place order" [ref=e2]:\n  - generic:')).toBe('purchase')
    expect(verdict('- button "Next" [ref=e2]:')).toBe('input')
    expect(verdict('- treeitem "Delete" [ref=e2]:', 'button "Open"')).toBe('input')
  })

  it('what is clicked in its middle is judged by the button there', () => {
    const verdict = (text: string, button: string, place: string, outer = 'box=0,0,400,100') =>
      clsOf(
        classifyActivation(
          element(
            `- generic [ref=e1] [${outer}]:${text}\n  - iframe [box=50,0,300,100]:\n    - button "${button}" [${place}]`,
          ),
          PAGE,
        ),
      )
    expect(verdict('\n  - text: Blue shoes', 'Buy now', 'box=100,30,100,40')).toBe('purchase')
    expect(verdict('\n  - text: Blue shoes', 'Buy now', 'box=200,30,100,40')).toBe('tried')
    // Who clicks a row means its text.
    expect(verdict('\n  - text: Blue shoes', 'Buy now', 'box=100,10,100,20', 'box=0,0,400,40')).toBe('tried')
    expect(verdict('', 'Buy now', 'box=100,10,100,20', 'box=0,0,400,40')).toBe('purchase')
    // Nobody knows what the rest of it does.
    expect(verdict('', 'Next', 'box=100,30,100,40')).toBe('tried')
    // Nobody knows which part of it shows.
    expect(verdict('\n  - text: Shoes', 'Buy now', 'box=100,900,100,40', 'box=0,0,400,2000')).toBe('purchase')
  })

  it('asks when nobody can tell what it does', () => {
    expect(classifyActivation(undefined, PAGE)).toEqual({
      cls: 'communicate',
      reason: 'the element is not in the latest page snapshot',
    })
    expect(classifyActivation(element('- button [ref=e1]'), PAGE)).toEqual({
      cls: 'communicate',
      reason: 'the element has no label, so its effect is unknown',
      isOpen: true,
    })
    // Beside what is searched for, it empties that or shows more to choose.
    const search = (field: string) => element(`- search:\n  - textbox "${field}"\n  - button [ref=e1]`)
    expect(classifyActivation(search('Search terms'), PAGE).cls).toBe('input')
    // A font's picture of a bin, say.
    expect(classifyActivation(field('button', '\uf2ed'), PAGE).cls).toBe('communicate')
    expect(classifyActivation(field('textbox', 'Delete'), PAGE).cls).toBe('input')
  })
})

describe('entering', () => {
  const plain = { text: 'a', submit: false, slowly: false }
  const submit = { ...plain, submit: true }
  const lines = { ...plain, text: 'a\nb' }
  it.each([
    ['textbox', 'Password', plain, 'credential'],
    ['searchbox', 'One-time code', plain, 'credential'],
    ['textbox', 'ΚΩΔΙΚΟΣ', plain, 'credential'],
    ['textbox', 'Verification code', plain, 'credential'],
    ['textbox', 'Passwords', plain, 'input'],
    ['textbox', 'Shipping', plain, 'input'],
    ['textbox', 'Αναζήτηση', submit, 'input'],
    ['searchbox', 'Shoes', submit, 'input'],
    ['textbox', 'Message', submit, 'communicate'],
    ['textbox', 'Message', lines, 'input'],
    ['textbox', 'Message', { ...lines, slowly: true }, 'communicate'],
    ['button', 'Delete', plain, 'delete'],
    ['generic', 'Editor', submit, 'communicate'],
    // Its keys would go to whatever has the focus.
    ['img', 'Logo', { ...plain, text: ' ', slowly: true }, 'communicate'],
    ['textbox', 'Passwort', plain, 'credential'],
  ])('into the %s "%s" %o is %s', (role, name, input, cls) => {
    expect(typingVerdict(field(role, name), PAGE, input).cls).toBe(cls)
  })

  it('takes no field for a search because of what was typed into it', () => {
    const draft = element('- textbox [ref=e1]: Please find my report attached')
    expect(typingVerdict(draft, PAGE, submit).cls).toBe('communicate')
  })

  it('takes a text for saved at once where no button beside it would save it', () => {
    const typed = (text: string, ...buttons: readonly string[]) => {
      const lines = buttons.map(name => `  - button "${name}"`)
      return typingVerdict(
        element(['- generic:', `  - textbox [ref=e1]${text}`, ...lines].join('\n')),
        PAGE,
        plain,
      ).cls
    }
    expect(typed(': Savings', '4,118.83', 'Add new')).toBe('communicate')
    expect(typed('', '4,118.83', 'Add new')).toBe('input')
    for (const name of ['Add', 'Cancel', 'Save changes', 'Speichern', 'Send'])
      expect(typed(': Savings', '4,118.83', name)).toBe('input')
  })

  it('knows a search by its button', () => {
    const verdict = (...buttons: readonly string[]) => {
      const lines = buttons.map(name => `  - button "${name}"`)
      return typingVerdict(element(['- generic:', '  - textbox [ref=e1]', ...lines].join('\n')), PAGE, submit)
        .cls
    }
    expect(verdict('Suchen')).toBe('input')
    expect(verdict('Suchen', 'Senden')).toBe('communicate')
    expect(verdict()).toBe('communicate')
  })

  it('tries a long name that only speaks of an order, and asks before a short one', () => {
    const verdict = (name: string) => clsOf(classifyActivation(field('button', name), PAGE))
    expect(verdict('Discount order by fixed amount')).toBe('tried')
    expect(verdict('Place order now')).toBe('purchase')
    expect(verdict('Order now and pay later')).toBe('purchase')
  })

  it('judges a field by its kind, and a choice by what is chosen', () => {
    const verdict = (type: string, name: string, value: string) =>
      fieldVerdict(field(type, name), PAGE, { ref: 'e1', type, value }).cls
    expect(verdict('checkbox', 'Subscribe to the newsletter', 'false')).toBe('communicate')
    expect(verdict('combobox', 'Delete', 'Delete everything')).toBe('delete')
    expect(verdict('textbox', 'CVC', '123')).toBe('credential')
    expect(classifyChoice(field('combobox', 'Delete'), ['Send', 'Publish', 'Next']).cls).toBe('publish')
    const list = element('- combobox [ref=e1]:\n  - option "Reading"\n  - option "Delete topic"')
    expect(clsOf(classifyChoice(list, ['Reading']))).toBe('tried')
    // The page's own name for one of the options.
    expect(classifyChoice(list, ['2']).cls).toBe('delete')
    const saved = element('- dialog:\n  - combobox [ref=e1]:\n    - option "Send only"\n  - button "Save"')
    expect(clsOf(classifyChoice(saved, ['Send only']))).toBe('tried')
    const form = element(
      '- form:\n  - textbox "Subject": Roof\n  - combobox "Status" [ref=e1]:\n    - option "Confirmed"\n  - button "Save"',
    )
    expect(clsOf(classifyChoice(form, ['Confirmed']))).toBe('tried')
  })

  it('asks before a list or a box that no button sends does what is grave, and tries others', () => {
    const verdict = (field: string, more = '') => {
      const type = field.startsWith('combobox') ? 'combobox' : 'checkbox'
      const shown = element(`- generic:\n  - ${field} [ref=e1]${more}`)
      return clsOf(fieldVerdict(shown, PAGE, { ref: 'e1', type, value: 'Ban user' }))
    }
    expect(verdict('combobox "Ann Lee"')).toBe('communicate')
    expect(verdict('combobox "Ann Lee"', '\n  - button "Apply"')).toBe('tried')
    expect(verdict('checkbox "Make my medical file public"')).toBe('communicate')
    expect(verdict('checkbox "In stock"')).toBe('tried')
    expect(verdict('checkbox "In stock"', '\n  - button "Save"')).toBe('tried')
    expect(verdict('combobox "In stock" [submitted]')).toBe('input')
    const row = (link: string) =>
      `- table:\n  - row:\n    - checkbox "archive" [ref=e1]\n    - link "${link}":\n      - /url: /db`
    const tick = (outline: string) =>
      clsOf(fieldVerdict(element(outline), PAGE, { ref: 'e1', type: 'checkbox', value: 'true' }))
    expect([row('archive'), row('choir')].map(tick)).toEqual(['tried', 'communicate'])
  })

  it('knows a secret by the field itself, whatever its name is', () => {
    const verdict = (name: string, kind: string) =>
      typingVerdict(element(`- textbox "${name}" [ref=e1] [${kind}]`), PAGE, plain).cls
    expect(verdict('Geheimes', 'secret')).toBe('credential')
    expect(verdict('Karte', 'digits')).toBe('credential')
    expect(verdict('Code', 'active')).toBe('input')
  })
})

it.each([
  [
    'tried',
    ['Enter', 'Control+Enter', ' ', 'Control+Shift+a', 'Alt+a', 'a', 'F5', '+', 'Control++', 'Meta+V'],
  ],
  ['delete', ['Delete', 'Shift+Delete', 'Backspace']],
  ['input', ['Tab', 'Shift+Tab', 'Control+Home', 'Shift', 'Control+a', 'ArrowDown']],
])('pressing a key is %s: %j', (cls, keys) => {
  expect(keys.map(key => clsOf(classifyKey(key)))).toEqual(keys.map(() => cls))
})

it('judges a key by where it goes', () => {
  const verdicts = (outline: string, ...keys: readonly string[]) =>
    keys.map(key => clsOf(classifyKey(key, element(outline), PAGE)))
  const text = ['a', ' ', 'Backspace', 'Meta+V', 'Enter']
  expect(verdicts('- textbox "Message" [ref=e1]', ...text)).toEqual([
    ...['input', 'input', 'input', 'input', 'tried'],
  ])
  expect(verdicts('- searchbox "Shoes" [ref=e1]', 'Enter')).toEqual(['input'])
  expect(verdicts('- textbox "PIN" [ref=e1]', '4')).toEqual(['credential'])
  expect(verdicts('- button "Close" [ref=e1]', 'Enter', ' ', 'a')).toEqual(['input', 'input', 'tried'])
  expect(verdicts('- button "Send" [ref=e1]', ' ')).toEqual(['communicate'])
  expect(verdicts('- checkbox "Wrap it" [ref=e1]', ' ', 'Enter')).toEqual(['tried', 'tried'])
  const list = '- combobox "Topic" [ref=e1]:\n  - option "Choose" [selected]\n  - option "Delete topic"'
  expect(verdicts(list, 'ArrowDown', 'Tab')).toEqual(['delete', 'input'])
})

it('takes no choice from a list for a secret, whatever that is called', () => {
  const options = ':\n  - option "Type one" [selected]\n  - option "No password"'
  const isSecret = (more: string) => {
    const list = element(`- combobox "Password" [ref=e1]${more}`)
    return list && isCredentialField(list)
  }
  expect([isSecret(options), isSecret('')]).toEqual([false, true])
})

it('takes what is dropped for moved, whatever a click there would do', () => {
  const mail = field('row', 'Hello')
  const trash = link('Papierkorb', '/mail/trash')
  expect(classifyActivation(trash, PAGE).cls).toBe('input')
  expect(classifyDrop(mail, trash).cls).toBe('delete')
  expect(clsOf(classifyDrop(mail, link('Ben', '/people/ben')))).toBe('tried')
  expect(classifyDrop(mail, field('button', 'Send')).cls).toBe('communicate')
  expect(clsOf(classifyDrop(mail, field('generic', 'Rent forty tables, Ann')))).toBe('tried')
  expect(classifyDrop(field('slider', 'Volume'), mail).cls).toBe('input')
})
