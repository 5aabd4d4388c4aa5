import { GRAVE_WORDS, type GraveWords } from './graveWords.ts'
import { type Matcher, phrases, prefixPhrases, wholePhrases } from './phrases.ts'
import type { ConsequenceClass } from './verdict.ts'

// The words by which consequences are recognised. Lists of many languages stand together: a word that means something
// else in another language doesn't belong there.

type GraveKind = keyof GraveWords

/** By class what a button, or another thing to press, announces beside the words that are always grave. */
const COMMANDS: readonly (readonly [ConsequenceClass, grave: readonly GraveKind[], others: string])[] = [
  [
    'security',
    [],
    `
    change password, reset password, update password, set password, new password, two factor, 2fa, mfa, security key,
    passkey, authorize, authorise, grant access, give access, allow access, revoke, api key, api keys, access token,
    generate token, recovery code, recovery codes, make admin, add admin, transfer ownership, αλλαγή κωδικού,
    επαναφορά κωδικού, νέος κωδικός, έλεγχος ταυτότητας, εξουσιοδότηση, παραχώρηση πρόσβασης, ανάκληση πρόσβασης
    `,
  ],
  [
    'purchase',
    ['buys'],
    `
    purchase, checkout, check out, order, payment, transfer, send money, donate, book, reserve, rent, bid,
    place bid, top up, add funds, upgrade, αγόρασε, αγοράστε, πλήρωσε, πληρώστε, ταμείο, παραγγελία, παράγγειλε,
    παραγγείλτε, κράτηση, έμβασμα, δωρεά, überweisen, spenden, buchen, zur kasse, commande, réserver, virement,
    pedido, reservar, donar, ordine, prenota, dona, encomenda, bestelling, reserveren, doneren, zamówienie,
    rezerwuj, заказ, забронировать, sipariş, 订单, 下单, 注文, 予約, zahlung, überweisung, paiement, pago, transferencia,
    pagamento, bonifico, transferência, betaling, overschrijving, płatność, przelew, платеж, перевод, ödeme, havale, 转账,
    振込
    `,
  ],
  [
    'delete',
    ['deletes'],
    `
    deletion, removal, erase, destroy, discard, clear all, wipe, purge, close account, deactivate, terminate,
    cancel subscription, cancel booking, cancel reservation, cancel membership, cancel plan, cancel account,
    διέγραψε, διαγράψτε, αφαίρεση, αφαίρεσε, αφαιρέστε, κατάργηση, ακύρωση συνδρομής,
    ακύρωση κράτησης, κλείσιμο λογαριασμού, απενεργοποίηση, kündigen, stornieren, verwerfen, retirer,
    résilier, quitar, descartar, rimuovi, 移除, 清空, 破棄
    `,
  ],
  [
    'publish',
    ['publishes', 'comments'],
    `
    post, share, tweet, retweet, repost, go live, make public, comment, δημοσίευσε, δημοσιεύστε, κοινοποίηση,
    κοινοποίησε, ανάρτηση, ανάρτησε, teilen, partager, compartir, condividi, compartilhar, delen, udostępnij,
    поделиться, paylaş, 分享, 共有
    `,
  ],
  [
    'communicate',
    ['sends', 'creates'],
    `
    submit, reply, respond, forward, email, invite, sign up, signup, register, subscribe, unsubscribe, join,
    apply now, request, confirm, upload, rsvp, vote, στείλε, στείλτε, υποβολή, υπόβαλε, υποβάλετε, απάντηση,
    απάντησε, προώθηση, επιβεβαίωση, επιβεβαίωσε, εγγραφή, εγγράψου, συνδρομή, αίτηση
    `,
  ],
]

/** Grave on a button, and where something is dropped. Elsewhere they are only folders, and headings of a form. */
const THINGS: readonly (readonly [ConsequenceClass, GraveKind])[] = [
  ['delete', 'bins'],
  ['security', 'passwords'],
]

/** The first class that fits counts. */
export const VOCABULARY: readonly (readonly [ConsequenceClass, Matcher])[] = COMMANDS.map(
  ([cls, grave, others]) => [cls, phrases(`${graveWords(...grave)}, ${others}`)],
)

/** For what may be no more than a heading: "Order number" and "Email" tell nothing there. */
export const CONTENT_VOCABULARY: typeof VOCABULARY = COMMANDS.flatMap(([cls, grave]) =>
  grave.length > 0 ? [[cls, phrases(graveWords(...grave))] as const] : [],
)

export const BUTTON_VOCABULARY: typeof VOCABULARY = [
  ...VOCABULARY,
  ...THINGS.map(([cls, grave]) => [cls, phrases(graveWords(grave))] as const),
]

export const GRAVE: Matcher = phrases(
  graveWords(...COMMANDS.flatMap(([, grave]) => grave), ...THINGS.map(([, grave]) => grave)),
)

/** For the short name of a link. Of what would need a form, only a button can be a command. */
export const LINK_VOCABULARY: typeof VOCABULARY = [
  ['purchase', phrases(graveWords('buys'))],
  ['delete', phrases(graveWords('deletes'))],
  ['publish', phrases(graveWords('publishes'))],
  ['communicate', phrases(graveWords('sends'))],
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
    buy, purchase, pay, place order, order now, complete purchase, confirm purchase, confirm payment, make payment,
    send money, donate, book now, αγορά, πληρωμή, ολοκλήρωση αγοράς, jetzt kaufen, kostenpflichtig bestellen,
    jetzt bestellen, payer, commander, pagar, paga, betalen, zapłać, оплатить, öde, 支付, 付款, 支払
    `),
  ],
  [
    'delete',
    prefixPhrases(`
    delete, remove, erase, destroy, deactivate, close account, cancel subscription, cancel order, cancel booking,
    cancel reservation, cancel membership, cancel plan, cancel account, διαγραφή, διέγραψε, αφαίρεση,
    ακύρωση συνδρομής, löschen, entfernen, supprimer, retirer, eliminar, borrar, quitar, elimina, rimuovi, excluir,
    remover, apagar, verwijderen, usuń, удалить, sil, kaldır, 删除, 移除, 削除
    `),
  ],
  ['publish', prefixPhrases('publish, go live, make public, δημοσίευση')],
  [
    'communicate',
    prefixPhrases(`
    send, submit, confirm, unsubscribe, approve, accept invitation, accept invite, αποστολή, υποβολή, επιβεβαίωση,
    απεγγραφή, newsletter abbestellen, abbestellen, bestätigen, se désabonner, se désinscrire, désinscription,
    confirmer, darse de baja, cancelar suscripción, confirmar, annulla iscrizione, disiscriviti, conferma,
    cancelar inscrição, cancelar subscrição, descadastrar, afmelden voor, uitschrijven, bevestigen, wypisz,
    anuluj subskrypcję, potwierdź, отписаться, подтвердить, abonelikten çık, onayla, 退订, 取消订阅, 确认,
    配信停止, 購読解除, 確認
    `),
  ],
]

/** Mark a page as part of a checkout. */
export const PURCHASE_FLOW: Matcher = phrases(`
    checkout, check out, payment, pay, basket, cart, billing, ταμείο, πληρωμή, καλάθι, kasse, warenkorb, zahlung,
    caisse, panier, paiement, carrito, pago, carrello, pagamento, carrinho, winkelwagen, betaling, koszyk, płatność,
    корзина, оплата, sepet, ödeme, 购物车, 支付, 结账, カート, お支払い
    `)

/** Say of a number that it is all that a purchase costs. */
export const TOTAL: Matcher = phrases(`
    total, amount, sum, to pay, balance due, gesamt, gesamtsumme, gesamtbetrag, gesamtpreis, insgesamt, summe, endsumme,
    endbetrag, betrag, rechnungsbetrag, zahlbetrag, zu zahlen, montant, somme, à payer, importe, monto, suma, a pagar,
    totale, importo, somma, da pagare, valor, montante, totaal, totaalbedrag, totaalprijs, bedrag, te betalen, razem,
    łącznie, ogółem, kwota, do zapłaty, σύνολο, ποσό, πληρωτέο, итого, всего, сумма, к оплате, toplam, tutar, tutarı,
    ödenecek, 总计, 合计, 总额, 总价, 应付, 实付, 金额, 合計, 総額, 総計, 金額
    `)

/** Go on with whatever the page is about. */
export const PROCEED: Matcher = prefixPhrases(`
    continue, next, proceed, confirm, ok, okay, done, finish, complete, submit, yes, place, go, συνέχεια, επόμενο,
    ολοκλήρωση, επιβεβαίωση, ναι, weiter, fortfahren, bestätigen, ja, suivant, continuer, confirmer, valider, oui,
    siguiente, continuar, confirmar, sí, avanti, continua, conferma, próximo, sim, volgende, doorgaan, bevestigen,
    dalej, kontynuuj, potwierdź, tak, далее, продолжить, подтвердить, да, sonraki, devam, ileri, onayla, evet, 下一步,
    继续, 确认, 次へ, 続ける, 確認
    `)

/** Harmless elsewhere, but not where the next page may be the order. */
export const NEXT: Matcher = wholePhrases(`
    next, weiter, suivant, siguiente, avanti, próximo, volgende, dalej, επόμενο, далее, sonraki, ileri, 下一步, 次へ
    `)

/** Do whatever the form around them is about. */
export const APPLY: Matcher = wholePhrases(`
    apply, change, go, ok, anwenden, übernehmen, ändern, wechseln, appliquer, changer, aplicar, cambiar, applica, cambia,
    alterar, toepassen, wijzigen, zastosuj, zmień, εφαρμογή, αλλαγή, применить, изменить, uygula, değiştir, 应用, 更改, 適用,
    適用する, 変更
    `)

/** Say of a form that it only chooses what is shown, and in which language. */
export const VIEW: Matcher = phrases(`
    filter, filters, filter by, language, filtern, sprache, filtre, filtres, filtrer, langue, filtro, filtros, filtrar,
    idioma, filtri, filtra, lingua, língua, filteren, taal, filtr, filtry, filtruj, język, φίλτρο, φίλτρα, γλώσσα, фильтр,
    фильтры, язык, filtreler, filtrele, dil, 筛选, 过滤, 语言, フィルタ, フィルター, 絞り込み, 言語
    `)

/** Open a form to write in, or send what was written there. */
export const REPLY: Matcher = wholePhrases(`
    reply, reply all, reply to …, forward, antworten, allen antworten, auf … antworten, weiterleiten, répondre, répondre à …,
    responder, responder a todos, rispondi, rispondi a tutti, beantwoorden, beantwoord allen, beantwoord iedereen,
    doorsturen, odpowiedz, odpowiedz wszystkim, απάντηση, απάντηση σε όλους, απάντηση όλων, προώθηση, ответить,
    ответить всем, переслать, yanıtla, tümünü yanıtla, herkesi yanıtla, 回复, 回复全部, 回复所有人, 返信, 全員に返信,
    全て返信する
    `)

/** Mark a field for secrets, codes, or card and bank details. */
export const CREDENTIAL: Matcher = phrases(`
    password, passcode, passphrase, pin, pin code, one time code, one time password, otp, verification code,
    security code, authentication code, auth code, 2fa code, cvv, cvc, csc, card number, credit card, debit card, iban,
    routing number, social security, ssn, κωδικός, κωδικός πρόσβασης, συνθηματικό, αριθμός κάρτας, passwort, kennwort,
    sicherheitscode, bestätigungscode, kartennummer, kreditkartennummer, prüfnummer, mot de passe, code de sécurité,
    code de vérification, numéro de carte, contraseña, código de seguridad, código de verificación, número de tarjeta,
    codice di sicurezza, codice di verifica, numero della carta, numero di carta, senha, palavra-passe,
    código de segurança, código de verificação, número do cartão, wachtwoord, beveiligingscode, verificatiecode,
    kaartnummer, hasło, kod bezpieczeństwa, kod weryfikacyjny, numer karty, пароль, код подтверждения, номер карты,
    parola, şifre, güvenlik kodu, doğrulama kodu, kart numarası, 密码, 验证码, 卡号, パスワード, 認証コード, カード番号
    `)

/** Names that ask for a secret only where the field takes nothing but digits. */
export const CODE: Matcher = wholePhrases(`
    code, card, pin, tan, karte, carte, código, tarjeta, codice, carta, cartão, kaart, kod, karta, κάρτα, код, карта,
    kart, 代码, 银行卡, コード, カード
    `)

/** Mark a field in which pressing Enter only searches. */
export const SEARCH: Matcher = phrases(`
    search, find, query, look up, αναζήτηση, ψάξε, ψάξιμο, suche, suchen, suchbegriff, suchbegriffe, durchsuchen,
    recherche, rechercher, buscar, búsqueda, cerca, ricerca, pesquisa, pesquisar, busca, zoek, zoeken, zoekopdracht,
    szukaj, wyszukaj, wyszukiwanie, поиск, искать, найти, ara, arama, 搜索, 查找, 検索
    `)

function graveWords(...kinds: readonly GraveKind[]): string {
  const words = Object.values(GRAVE_WORDS).flatMap(language => kinds.flatMap(kind => language[kind] ?? []))
  return words.join(', ')
}
