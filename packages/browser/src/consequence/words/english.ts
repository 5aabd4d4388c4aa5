import type { LanguageWords } from './LanguageWords.ts'

export const ENGLISH: LanguageWords = {
  locale: 'en',
  joints: 'and, or, then',
  harmless: `
    insert link, insert image, insert table, insert row …, insert column …, insert code …, insert template,
    insert edit …, insert media, insert file, income, incomes, expenses, amount, point of sale, rates, prices,
    other, others, * actions, tasks, address book, work week, layout, vertical layout, horizontal layout,
    emails, mails, get mail, get messages, check mail, tag, strong, emphasis,
    actions, filters, calendar, contacts, files, images, attachments, inbox, drafts, sent, day, week, month,
    year, language, languages, reviews, description, comments, orders, customers, users, reports, source,
    advanced search, about, faq, contact, contact us, support, close, skip, go back …, go to …,
    return to shop, return to cart, return to sign in, return to home, previous …, home, more …, menu, help,
    info, all, none, today, settings, … options, preferences, … details, profile, dashboard, overview,
    history, notifications, messages, products, categories, groups, show …, hide …, view …, see …, open *,
    read …, browse …, display …, preview …, lookup …, search …, find …, filter …, apply filters, sort …,
    select …, choose …, pick *, toggle *, toggle panel …, expand …, collapse …, zoom …, check spelling, check for …,
    edit …, compose …, write *, new …, manage …, customize …, configure …, calculate …, redo *, copy …, paste …, attach …,
    translate …, save draft, save as draft, recover draft, restore draft, print …, download …, export …, play *, add to *,
    add … cart, add … basket, add to bag, insert a new …,
    update cart, add address, add image …, add media, add column, add condition, add new, mail, dark mode,
    light mode, switch to dark mode, switch to light mode, cart, basket, shopping cart …, shopping bag …,
    move up, move down, move left, move right, notes, bookmarks, log in, log in with …, log in to …, login,
    login with …, sign in, sign in with …, sign in to …, log out, logout, sign out, continue shopping,
    compare …, undo, mark … read, mark … unread, list view, load more …, refresh *, reload *, back, back to *,
    back to top, back to main menu, back to results, back to shop, back to documentation, next page,
    next month, next week, next day, no thanks, not now, reject all, show password, hide password, switch,
    clear search, clear selection, add recipients, clear filters, clear all filters, clear formatting,
    account menu, user menu, main menu, change language, check availability, close this window, add cc,
    add bcc, add attachments, add new address, add a contact, add a photo, apply coupon, exit fullscreen,
    close dialog, close modal, close window, close menu, close popup, close panel, close sidebar, close navigation,
    close preview, close search, close filters, close message, per page, items per page, rows per page,
    results per page, previous, view more, first, last, first page, last page, table of contents, contents,
    signature, signatures, bold, italic,
    underline, strikethrough, bold text, italic text, underlined text, heading, headings, paragraph, link,
    list, ordered list, unordered list, bulleted list, bullet list, numbered list, code, table, emoji, blockquote,
    special characters, font, fonts, font family, font size, font sizes, text color, text colour,
    background color, background colour, align left, align center, align right, justify, plain text,
    rich text, indent, outdent, increase indent, decrease indent, highlight, subscript, superscript,
    horizontal rule, horizontal line, quick edit …, add files, add media files,
    printable version, print version, visual, text, folders, identities, responses, headers, threads,
    addresses, labels, tags, accounts, date, time, name, subject, sender, title, author, status, type, size,
    colour, color, price, quantity, address, invoices, conditions, terms, privacy, feedback, returns,
    shipping, learn more, page, page … of …, step, step … of …, grid, grid view, map, table view, full screen,
    fullscreen, deselect all, unselect all, select none, maybe later, remind me later, skip intro, add row,
    increase quantity, decrease quantity, theme, namespaces, live updates, internal link, external link,
    remove filter, add filter …, add a filter …, language …, sidebar, side panel, navigation, toolbar, file,
    folder, image, message, window, chat, sorting, open in …, calendars, collection, dictionary, view,
    favorites, favourites, wishlist, wish list, library, playlist, emoji picker, date picker, colour picker,
    color picker,
    current page, unread, invert, invert selection, with attachment, not deleted, replied,
    monospaced text, strike-through text, headline, select headline, higher headline, lower headline,
    ordered list item, unordered list item, insert signature, smileys, special chars, backlinks, old
    revisions, recent changes, sitemap, same level headline, strikethrough text,
    number of …, average …,
    got it, dismiss the welcome …, dismiss this notice, skip tour, skip the tour
  `,
  signIns: 'continue with *',
  madeAtOnce: `
    folder, directory, text file, notebook, new folder, new directory, new file, new text file, new
    notebook, new document
  `,
  leaves: 'cancel, discard changes, discard your changes',
  declines: "no, don't, do not",
  assures: `
    are, you, sure, i'm sure, i am sure, really, do, want, wish, would, like, to, please, confirm,
    continue, proceed, go ahead, ok, yes, perform, this action, this item, this entry, this, that, these,
    it, the, is, will, be, cannot be undone, can't be undone, can not be undone, irreversible, execute the
    following query, execute the following queries, for, mr, ms, mrs,
    warning, caution
  `,
  undoes: 'undo, undo send, undo delete, undo deletion, undo removal, undo archive, undo move',
  next: 'next, next step',
  goesOn: `
    continue, proceed, confirm, ok, okay, done, finish, complete, submit, yes, place, go
  `,
  grave: {
    buys: 'buy, pay',
    deletes: 'delete, remove',
    publishes: 'publish',
    sends: 'send',
    bins: 'trash, recycle bin',
    passwords: 'password',
  },
  announces: {
    security: `
      change password, reset password, update password, set password, new password, two factor, 2fa, mfa,
      security key, passkey, authorize, authorise, grant access, give access, allow access, revoke, api key,
      api keys, access token, generate token, recovery code, recovery codes, make admin, add admin,
      transfer ownership
    `,
    purchase: `
      purchase, order, payment, transfer, send money, donate, book, reserve, rent, bid,
      place order, order now, complete order, confirm order, submit order, complete purchase, confirm purchase,
      confirm payment, make payment, proceed to payment, book now, place bid, top up, add funds, upgrade
    `,
    delete: `
      deletion, removal, erase, destroy, discard, clear all, wipe, purge, close account, deactivate,
      terminate, cancel subscription, cancel booking, cancel reservation, cancel membership, cancel plan,
      cancel account
    `,
    publish: 'post, post comment, share, tweet, retweet, repost, go live, make public, comment',
    communicate: `
      submit, email, invite, sign up, signup, register, subscribe, unsubscribe, join,
      apply now, request, confirm, upload, rsvp, vote
    `,
  },
  decides: `
    approve, reject, accept, decline, ban, unban, block, unblock, lock, unlock, suspend, grant, withdraw,
    merge, archive, public, visible to everyone, visible to all
  `,
  linkActions: `
    authorize, authorise, grant access, revoke, transfer ownership, place order, complete purchase,
    confirm, submit, approve, accept invitation, accept invite, unsubscribe, deactivate, close account,
    erase, destroy, cancel subscription, cancel order, cancel booking, cancel reservation, cancel
    membership, cancel plan, cancel account, go live, make public
  `,
  apply: 'apply, change, go, ok',
  view: 'filter, filters, filter by, language',
  checkout: 'checkout, check out, payment, pay, basket, cart, billing',
  total: 'total, amount, sum, to pay, balance due',
  variants: `
    white, black, green, red, blue, yellow, grey, gray, brown, pink, orange, purple, navy, beige, gold,
    silver, xs, s, m, l, xl, xxl, xxxl, small, medium, large, one size
  `,
  secrets: `
    password, passcode, passphrase, pin, pin code, one time code, one time password, otp, verification code,
    security code, authentication code, auth code, 2fa code, cvv, cvc, csc, card number, credit card,
    debit card, iban, routing number, social security, ssn, api key, api token,
    access token, secret key
  `,
  codes: 'code, card, pin, tan',
  folders: 'inbox, drafts, sent, sent items, sent mail, outbox',
  search: 'search, find, query, look up',
  consent: {
    cookies: 'cookie',
    refusing: "reject…, declin…, deny, refus…, disagree, without, do not accept, don't accept",
    besideRefusing: 'optional…, additional, options',
    necessary: 'necessary, essential…, required',
    beside: `
      accept…, allow, use, only, just, all, cookie…, the, strictly, technically, continue, my, i
    `,
    closing: 'close, hide, cancel',
    opening: `
      banner, modal, dialog, window, settings, preferences, options, choices, customi…, personali…, manage,
      change, adjust, choose, custom, let, me, your, learn, more, about, and, cookie…, the, my, privacy, show,
      details
    `,
  },
}
