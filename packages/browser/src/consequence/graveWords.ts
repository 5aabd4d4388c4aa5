import type { Language } from './harmlessNames.ts'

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
  /** What else commands begin or end with. They count only behind an "and". */
  readonly commands: string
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
    commands: `
      accept, activate, agree, approve, ban, block, book, cancel, claim, confirm, create, deactivate, disable,
      disburse, discard, empty, enable, enrol, enroll, execute, finish, grant, install, invite, join, leave, lock,
      merge, order, post, purge, refund, register, reject, release, renew, report, resend, reserve, reset, revoke,
      share, sign, start, submit, subscribe, transfer, unblock, uninstall, unlock, unsubscribe, upgrade, waive, withdraw
    `,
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
    commands: `
      ablehnen, abonnieren, abheben, aktivieren, akzeptieren, anlegen, annehmen, beantragen, beitreten, bestätigen,
      blockieren, buchen, deaktivieren, deinstallieren, einladen, einreichen, entsperren, erstatten, freigeben, genehmigen,
      installieren, kündigen, leeren, melden, reservieren, sperren, starten, stornieren, teilen, überweisen, übertragen,
      unterschreiben, verlassen, versenden, widerrufen, zurücksetzen, zustimmen
    `,
  },
  French: {
    buys: 'acheter, payer, commander',
    deletes: 'supprimer',
    publishes: 'publier',
    sends: 'envoyer',
    bins: 'corbeille',
    passwords: 'mot de passe',
    commands: `
      accepter, accorder, activer, approuver, autoriser, bannir, bloquer, confirmer, créer, débloquer, demander,
      désactiver, désinstaller, détruire, effacer, inscrire, installer, inviter, partager, quitter, refuser, rejeter,
      rejoindre, rembourser, renouveler, renvoyer, réserver, résilier, retirer, révoquer, s'abonner, s'inscrire, signer,
      soumettre, transférer, valider, verrouiller, vider, virer
    `,
  },
  Spanish: {
    buys: 'comprar, pagar',
    deletes: 'eliminar, borrar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'papelera',
    passwords: 'contraseña',
    commands: `
      abandonar, aceptar, activar, anular, aprobar, autorizar, bloquear, cancelar, compartir, conceder, confirmar, contratar,
      crear, desactivar, desbloquear, descartar, desinstalar, expulsar, firmar, instalar, invitar, quitar, rechazar,
      reembolsar, reenviar, registrarse, renovar, reservar, revocar, solicitar, suscribirse, transferir, unirse, vaciar
    `,
  },
  Italian: {
    buys: 'acquista, paga, inserisci ordine',
    deletes: 'elimina, cancella',
    publishes: 'pubblica',
    sends: 'invia',
    bins: 'cestino',
    passwords: 'password',
    commands: `
      abbandona, accetta, approva, attiva, autorizza, blocca, concedi, condividi, conferma, crea, disattiva, disinstalla,
      dona, firma, installa, invita, iscriviti, lascia, ordina, prenota, registrati, reinvia, revoca, richiedi, rifiuta,
      rimborsa, rimuovi, rinnova, sblocca, sottoscrivi, svuota, trasferisci, unisciti
    `,
  },
  Portuguese: {
    buys: 'comprar, pagar',
    deletes: 'excluir, remover, apagar, eliminar',
    publishes: 'publicar',
    sends: 'enviar',
    bins: 'lixeira',
    passwords: 'senha, palavra-passe',
    commands: `
      aceitar, aprovar, assinar, ativar, autorizar, banir, bloquear, cancelar, compartilhar, conceder, confirmar,
      contratar, convidar, criar, desativar, desbloquear, descartar, encomendar, esvaziar, inscrever, instalar, partilhar,
      reembolsar, reenviar, registrar, rejeitar, renovar, reservar, retirar, revogar, solicitar, subscrever, transferir
    `,
  },
  Dutch: {
    buys: 'kopen, betalen',
    deletes: 'verwijderen',
    publishes: 'publiceren',
    sends: 'versturen, verzenden',
    creates: 'aanmaken, aanvragen',
    bins: 'prullenbak',
    passwords: 'wachtwoord',
    commands: `
      aanmelden, abonneren, accepteren, activeren, afwijzen, annuleren, bestellen, bevestigen, blokkeren, boeken,
      deactiveren, deblokkeren, delen, goedkeuren, indienen, installeren, intrekken, legen, ondertekenen, ontgrendelen,
      opzeggen, overdragen, overmaken, registreren, reserveren, toelaten, uitnodigen, verlaten, verwijder, weigeren
    `,
  },
  Polish: {
    buys: 'kup, zapłać, zamów',
    deletes: 'usuń',
    publishes: 'opublikuj',
    sends: 'wyślij',
    comments: 'skomentuj, komentarz',
    bins: 'kosz',
    passwords: 'hasło',
    commands: `
      aktywuj, anuluj, dołącz, odblokuj, odinstaluj, odnów, odrzuć, opróżnij, opuść, podpisz, potwierdź, przelej, prześlij,
      przyjmij, skasuj, subskrybuj, udostępnij, unieważnij, utwórz, wypisz, zaakceptuj, zablokuj, zainstaluj, zaproś,
      zarejestruj, zarezerwuj, zatwierdź, zezwól, zresetuj, złóż
    `,
  },
  Greek: {
    buys: 'αγορά, πληρωμή, χρημάτων',
    deletes: 'διαγραφή',
    publishes: 'δημοσίευση',
    sends: 'αποστολή',
    bins: 'κάδος',
    passwords: 'κωδικού',
    commands: `
      αγοράστε, άδειασμα, αίτηση, ακύρωση, ανάκληση, αποδοχή, απόρριψη, αφαίρεση, δημιουργία, εγγραφή, έγκριση,
      ενεργοποίηση, επιβεβαίωση, κατάργηση, κλείδωμα, κράτηση, μεταφορά, παραγγελία, παραχώρηση, πληρώστε, πρόσκληση,
      στείλτε, συμμετοχή, υπογραφή, υποβολή
    `,
  },
  Russian: {
    buys: 'купить, оплатить, заказать',
    deletes: 'удалить',
    publishes: 'опубликовать',
    sends: 'отправить',
    bins: 'мусорная корзина',
    passwords: 'пароль',
    commands: `
      активировать, вступить, забронировать, заблокировать, зарегистрироваться, исключить, одобрить, отклонить,
      отозвать, очистить, передать, перевести, подписать, подписаться, подтвердить, покинуть, поделиться, послать,
      предоставить, пригласить, принять, присоединиться, разблокировать, создать, установить
    `,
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
    commands: `
      abone ol, ayır, ayrıl, boşalt, davet et, devret, engelle, etkinleştir, iade et, imzala, iptal et, kabul et, katıl,
      kaydol, kayıt ol, kilitle, onayla, paylaş, reddet, rezerve et, sipariş ver, sıfırla, yayımla, yükle
    `,
  },
  Chinese: {
    buys: '购买, 支付, 付款',
    deletes: '删除',
    publishes: '发布',
    sends: '发送',
    bins: '回收站, 垃圾箱',
    passwords: '密码',
    commands:
      '批准, 接受, 同意, 确认, 提交, 预订, 下单, 注册, 订阅, 分享, 邀请, 加入, 取消, 移除, 转账, 退款, 签署, 安装',
  },
  Japanese: {
    buys: '購入, 支払',
    deletes: '削除, 除外',
    publishes: '投稿, 公開',
    sends: '送信',
    bins: 'ごみ箱',
    passwords: 'パスワード',
    commands:
      '承認, 承諾, 同意, 確認, 申請, 予約, 注文, 登録, 共有, 招待, 参加, 取り消, 振込, 返金, 署名, 解約, インストール',
  },
}
