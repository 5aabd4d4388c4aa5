import { type Matcher, phrases, prefixPhrases } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'

// The words by which consequences are recognised, in English and Greek, as `normalizeLabel` writes them: in small
// letters, without accents, and with σ for every sigma.

/** May stand anywhere in a label. The first class that fits counts. */
export const VOCABULARY: readonly (readonly [ConsequenceClass, Matcher])[] = [
  [
    'security',
    phrases(`
    change password, reset password, update password, set password, new password, two factor, 2fa, mfa,
    security key, passkey, authorize, authorise, grant access, give access, allow access, revoke, api
    key, api keys, access token, generate token, recovery code, recovery codes, make admin, add admin,
    transfer ownership, αλλαγη κωδικου, επαναφορα κωδικου, νεοσ κωδικοσ, ελεγχοσ ταυτοτητασ,
    εξουσιοδοτηση, παραχωρηση προσβασησ, ανακληση προσβασησ
  `),
  ],
  [
    'purchase',
    phrases(`
    buy, buy now, purchase, pay, pay now, checkout, check out, place order, order, order now, complete
    order, confirm order, submit order, complete purchase, confirm purchase, confirm payment, make
    payment, proceed to payment, transfer, send money, donate, book, book now, reserve, rent, bid, place
    bid, top up, add funds, upgrade, αγορα, αγορασε, αγοραστε, πληρωμη, πληρωσε, πληρωστε, ταμειο,
    παραγγελια, παραγγειλε, παραγγειλτε, ολοκληρωση αγορασ, ολοκληρωση παραγγελιασ, υποβολη παραγγελιασ,
    κρατηση, κανε κρατηση, εμβασμα, μεταφορα χρηματων, δωρεα
  `),
  ],
  [
    'delete',
    phrases(`
    delete, deletion, remove, removal, erase, destroy, discard, trash, move to trash, empty trash, bin,
    recycle bin, clear all, wipe, purge, close account, deactivate, terminate, cancel subscription,
    cancel order, cancel booking, cancel reservation, cancel membership, cancel plan, cancel account,
    διαγραφη, διαγραψε, διαγραψτε, αφαιρεση, αφαιρεσε, αφαιρεστε, καταργηση, ακυρωση συνδρομησ, ακυρωση
    παραγγελιασ, ακυρωση κρατησησ, κλεισιμο λογαριασμου, απενεργοποιηση, καδοσ
  `),
  ],
  [
    'publish',
    phrases(`
    publish, post, post comment, share, tweet, retweet, repost, go live, make public, comment,
    δημοσιευση, δημοσιευσε, δημοσιευστε, κοινοποιηση, κοινοποιησε, αναρτηση, αναρτησε
  `),
  ],
  [
    'communicate',
    phrases(`
    send, submit, reply, respond, forward, email, invite, sign up, signup, register, subscribe,
    unsubscribe, join, apply now, request, confirm, upload, rsvp, vote, αποστολη, στειλε, στειλτε,
    υποβολη, υποβαλε, υποβαλετε, απαντηση, απαντησε, προωθηση, επιβεβαιωση, επιβεβαιωσε, εγγραφη,
    εγγραψου, συνδρομη, αιτηση
  `),
  ],
]

/** A link names an action only when its text begins with it: "Book a demo" merely leads somewhere. */
export const LINK_ACTIONS: readonly (readonly [ConsequenceClass, Matcher])[] = [
  [
    'security',
    prefixPhrases(`
    authorize, authorise, grant access, revoke, transfer ownership, reset password, change password
  `),
  ],
  [
    'purchase',
    prefixPhrases(`
    buy, purchase, pay, checkout, check out, place order, order now, complete purchase, confirm
    purchase, confirm payment, make payment, send money, donate, book now, αγορα, πληρωμη, ταμειο,
    ολοκληρωση αγορασ
  `),
  ],
  [
    'delete',
    prefixPhrases(`
    delete, remove, erase, destroy, deactivate, close account, cancel subscription, cancel order, cancel
    booking, cancel reservation, cancel membership, cancel plan, cancel account, διαγραφη, διαγραψε,
    αφαιρεση, ακυρωση συνδρομησ
  `),
  ],
  [
    'publish',
    prefixPhrases(`
    publish, go live, make public, δημοσιευση
  `),
  ],
  [
    'communicate',
    prefixPhrases(`
    send, submit, confirm, unsubscribe, approve, accept invitation, accept invite, αποστολη, υποβολη,
    επιβεβαιωση, απεγγραφη
  `),
  ],
]

/** Words in the address of a link. */
export const URL_ACTIONS: ReadonlyMap<string, ConsequenceClass> = new Map<string, ConsequenceClass>([
  ['delete', 'delete'],
  ['remove', 'delete'],
  ['destroy', 'delete'],
  ['cancel', 'delete'],
  ['unsubscribe', 'communicate'],
  ['confirm', 'communicate'],
  ['approve', 'communicate'],
  ['checkout', 'purchase'],
  ['pay', 'purchase'],
  ['payment', 'purchase'],
  ['purchase', 'purchase'],
  ['buy', 'purchase'],
  ['transfer', 'purchase'],
])

/** Mark a page as part of a checkout. */
export const PURCHASE_FLOW: Matcher = phrases(`
    checkout, check out, payment, pay, basket, cart, billing, ταμειο, πληρωμη, καλαθι
  `)

/** Go on with whatever the page is about. */
export const PROCEED: Matcher = prefixPhrases(`
    continue, next, proceed, confirm, ok, okay, done, finish, complete, submit, yes, place, go,
    συνεχεια, επομενο, ολοκληρωση, επιβεβαιωση, ναι
  `)

/** Mark a field for secrets, codes, or card and bank details. */
export const CREDENTIAL: Matcher = phrases(`
    password, passcode, passphrase, pin, pin code, one time code, one time password, otp, verification
    code, security code, authentication code, auth code, 2fa code, cvv, cvc, csc, card number, credit
    card, debit card, iban, routing number, social security, ssn, κωδικοσ, κωδικοσ προσβασησ,
    συνθηματικο, αριθμοσ καρτασ
  `)

/** Mark a field in which pressing Enter only searches. */
export const SEARCH: Matcher = phrases(`
    search, find, query, look up, αναζητηση, ψαξε, ψαξιμο
  `)
