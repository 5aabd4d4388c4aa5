import type { Language } from './Language.ts'

export interface GraveWords {
  readonly buys: string
  readonly deletes: string
  readonly publishes: string
  readonly sends: string
  /** Grave on a button. A link called so may lead to a form that does it. */
  readonly comments?: string
  readonly creates?: string
  /** Grave on a button, and where something is dropped. Elsewhere they are folders, and headings of a form. */
  readonly bins: string
  readonly passwords: string
}

/**
 * The words so grave in each language that a button with one of them is never harmless: "View & buy". One that means
 * something else in another language doesn't belong here.
 */
export const GRAVE_WORDS: Readonly<Record<Language, GraveWords>> = {
  English: {
    buys: 'buy, pay',
    deletes: 'delete, remove',
    publishes: 'publish',
    sends: 'send',
    bins: 'trash, recycle bin',
    passwords: 'password',
  },
  German: {
    buys: 'kaufen, bezahlen, bestellen',
    deletes: 'löschen, entfernen',
    publishes: 'veröffentlichen',
    sends: 'senden, absenden, abschicken',
    comments: 'kommentieren',
    creates: 'registrieren, erstellen',
    bins: 'papierkorb',
    passwords: 'passwort',
  },
  French: {
    buys: 'acheter, payer, commander',
    deletes: 'supprimer',
    publishes: 'publier',
    sends: 'envoyer',
    bins: 'corbeille',
    passwords: 'mot de passe',
  },
  Spanish: {
    buys: 'comprar, pagar',
    deletes: 'eliminar, borrar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'papelera',
    passwords: 'contraseña',
  },
  Italian: {
    buys: 'acquista, paga, inserisci ordine',
    deletes: 'elimina, cancella',
    publishes: 'pubblica',
    sends: 'invia',
    bins: 'cestino',
    passwords: 'password',
  },
  Portuguese: {
    buys: 'comprar, pagar',
    deletes: 'excluir, remover, apagar, eliminar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'lixeira',
    passwords: 'senha, palavra-passe',
  },
  Dutch: {
    buys: 'kopen, betalen',
    deletes: 'verwijderen',
    publishes: 'publiceren',
    sends: 'versturen, verzenden',
    creates: 'aanmaken, aanvragen',
    bins: 'prullenbak',
    passwords: 'wachtwoord',
  },
  Polish: {
    buys: 'kup, zapłać, zamów',
    deletes: 'usuń',
    publishes: 'opublikuj',
    sends: 'wyślij',
    comments: 'skomentuj, komentarz',
    bins: 'kosz',
    passwords: 'hasło',
  },
  Greek: {
    buys: 'αγορά, πληρωμή, χρημάτων',
    deletes: 'διαγραφή',
    publishes: 'δημοσίευση',
    sends: 'αποστολή',
    bins: 'κάδος',
    passwords: 'κωδικού',
  },
  Russian: {
    buys: 'купить, оплатить, заказать',
    deletes: 'удалить',
    publishes: 'опубликовать',
    sends: 'отправить',
    bins: 'мусорная корзина',
    passwords: 'пароль',
  },
  Turkish: {
    buys: 'satın al, öde',
    deletes: 'sil, kaldır',
    publishes: 'yayınla',
    sends: 'gönder',
    comments: 'yorum yap',
    creates: 'oluştur',
    bins: 'çöp kutusu',
    passwords: 'parola, şifre',
  },
  Chinese: {
    buys: '购买, 支付, 付款',
    deletes: '删除',
    publishes: '发布',
    sends: '发送',
    bins: '回收站, 垃圾箱',
    passwords: '密码',
  },
  Japanese: {
    buys: '購入, 支払',
    deletes: '削除, 除外',
    publishes: '投稿, 公開',
    sends: '送信',
    bins: 'ごみ箱',
    passwords: 'パスワード',
  },
}
