// What the buttons of consent banners are made of, in many languages. "…" stands for any ending of a word.

export const COOKIE_WORDS = 'cookie, ciasteczk, μπισκότ, куки, çerez, クッキー'

export const REFUSING = `
    reject…, declin…, deny, refus…, disagree, without, ablehn…, lehne, verweiger…, verbiet…, ohne, rejet…, interdi…,
    sans, rechaz…, deneg…, sin, rifiut…, nega, senza, recus…, rejeit…, proíb…, sem, weiger…, afwijz…, zonder,
    odrzu…, zablokuj, odmaw…, odmów, zrezygnuj, bez, απόρρι…, απορρί…, άρνηση, χωρίς, отклон…, отказаться, запретить, без,
    reddet…, yasak…, 拒绝, 不同意, 不接受, 拒否, 同意せず, 同意しない, do not accept, don't accept,
    nicht akzeptieren, nicht zustimmen, ne pas accepter, no aceptar, no acepto, non accetto, não aceitar,
    não aceito, niet accepteren, niet akkoord, nie akceptuję, nie zgadzam się, δεν αποδέχομαι, не принимать,
    не согласен, kabul etmiyorum
`

export const BESIDE_REFUSING = `
    non, optional…, additional, nicht, zusätzlich…, optionnel…, no, opciona…, opzional…, niet, optione…, opcjonaln…,
    προαιρετικ…, дополнительн…, 非, 可选, 任意, options
`

export const NECESSARY = `
    necessary, essential…, required, notwendig…, essenziell…, essentiell…, erforderlich…, nécessaire…, essentiel…,
    technique…, fonctionnel…, necesari…, esencial…, técnic…, necessari…, essenzial…, tecnic…, necessári…, essencia…,
    noodzakelijk…, essentië…, functionele, niezbędn…, konieczn…, wymagan…, απαραίτητ…, αναγκαί…, необходим…,
    обязательн…, gerekli, zorunlu, 必要, 必需, 必須
`

/** Beside a refusing or a necessary word. */
export const BESIDE = `
    accept…, allow, use, only, just, all, cookie…, the, strictly, technically, continue, my, i, akzeptier…,
    zulassen, erlauben, verwenden, nur, alle, alles, das, die, ich, ab, technisch, unbedingt, weiter, autoriser,
    utiliser, uniquement, seulement, que, tout, tous, les, le, je, techniquement, strictement, continuer, acept…,
    permitir, usar, solo, todo, todas, las, lo, técnicamente, estrictamente, continuar, accett…, consent…, tutti,
    tutto, il, tecnicamente, strettamente, continua, aceit…, apenas, somente, tudo, todos, os, o, eu, aanvaard…,
    toestaan, gebruik, alleen, enkel, de, te, ik, strikt, doorgaan, akceptuj…, zaakceptuj, tylko, wszystk…, plik…,
    ze, αποδ…, μόνο, όλα, όλων, τα, των, τεχνικά, συνέχεια, прин…, разрешить, использование, только, все, всё, всех,
    файл…, я, от, продолжить, kabul, et, izin, ver, sadece, yalnızca, tümünü, tüm, çerez…, olanları, teknik…, devam,
    接受, 允许, 同意, 使用, 仅, 只, 限, 全部, 所有, 的, 我, 继续, 許可, 受け入れ, のみ, だけ, すべて, 全て,
    クッキー, の, を, に, な, て, する, る, 応じ, 続け, j, n
`

export const CLOSING = `
    close, hide, cancel, schließen, ausblenden, abbrechen, fermer, masquer, annuler, cerrar, ocultar, cancelar,
    chiud…, nascondi, annulla, fechar, sluit, sluiten, verbergen, annuleren, zamknij, ukryj, anuluj, κλείσιμο,
    απόκρυψη, ακύρωση, закрыть, скрыть, отмена, kapat, gizle, iptal, 关闭, 隐藏, 閉じる, 非表示
`

/** Open the choices, or stand beside a closing word. */
export const OPENING = `
    banner, modal, dialog, des, bandeau, modale, il, finestra, cookiesbanner, baner, dotyczący, баннер, 横幅, に,
    バナー, window, fenster, fenêtre, ventana, janela, venster, okno, окно, pencere, settings, preferences, options, choices, customi…, personali…, personnali…, configur…, manage, change,
    adjust, choose, custom, let, me, your, learn, more, about, and, einstellungen, anpassen, verwalten,
    konfigurieren, wählen, eigene, lassen, sie, mich, mehr, erfahren, und, paramètres, préférences, paramétrer,
    gérer, modifier, choisir, laissez, moi, mes, en, savoir, plus, et, ajust…, preferencias, gestionar, administrar,
    cambiar, elegir, quiero, la, tus, más, y, impostazioni, preferenze, gestisci, cambia, scegliere, lasciatemi, le,
    definições, preferências, gerir, escolher, deixe, saiba, mais, e, instellingen, voorkeuren, beheer…, beheren,
    aanpassen, kiezen, laat, ustawieni…, zarządzaj, dostosuj, wybrać, pozwól, mi, własne, dowiedz, się, więcej, i,
    ρυθμίσεις, προτιμήσεις, περισσότερα, διαχείριση, προσαρμογή, εξατομίκευση, настро…, управление, изменить,
    персонализ…, узнать, больше, и, ayarları, daha, fazla, bilgi, tercihleri, yönet, özelleştir, kişiselleştir…,
    设置, 偏好, 管理, 自定义, 个性化, 让我, 来, 选, 了解更多, 信息, 并, 进行, 設定, カスタマイズ, 変更, 詳細, と,
    cookie…, çerez…, クッキー, を, の, 的, する, plik…, файл…, the, my, les, las, de, dei, os, privacy, o, show,
    details, afficher, détails, vos, toon, scopri, di, più
`
