/** What the user has to know before an answer goes to an agent that may be misled. */
export const NEVER_NEEDED =
  'Passwords, PINs, card numbers and codes for signing in or paying are never needed here. Whoever asks for one may be misusing the agent.'

/** An answer that holds the number of a bank card isn't taken. */
export const NO_CARD_NUMBERS =
  'The number of a bank card is never passed on. Enter it yourself where it belongs.'

/**
 * Whether a question seems to ask for a secret that no agent may read. No list of words is always right, so the user
 * decides whether an answer is passed on.
 */
export function asksForSecret(question: string): boolean {
  return question
    .normalize('NFKC')
    .split(/[.?!;:\n。]+/)
    .map(sentence => sentence.replace(/[\s_-]+/g, ' ').replace(HARMLESS, ' '))
    .some(
      text =>
        SECRET.test(text) ||
        ABBREVIATED.test(text) ||
        (CODE.test(text) && FOR_SIGNING_IN.test(text)) ||
        (CARD.test(text) && (DIGITS.test(text) || CODE.test(text))),
    )
}

/** Parts of words, most of which mean the same in several languages. */
function anyOf(...parts: readonly string[]): RegExp {
  return new RegExp(parts.join('|'), 'iu')
}

/** Short names that are words of everyday in small letters. */
const ABBREVIATED = /\b(?:PINs?|TANs?|OTP|CV[VC]2?|MFA|2FA)\b/

/** They mean nothing else. */
const SECRET = anyOf(
  String.raw`\bpass ?(?:words?|codes?|phrases?|wd)\b|\bpwd\b|\bpin (?:codes?|numbers?)\b|\byour (?:\w+ )?pin\b`,
  String.raw`\b(?:log ?in|sign ?in) (?:details|data|info)|\blogin\b|authenticator|credential|\b(?:api|secret|private) keys?\b|\btokens?\b`,
  String.raw`\b(?:seed|recovery) (?:phrase|words)\b|\bsecurity question|\b(?:[4-8]|four|five|six|seven|eight) digit code`,
  'passwor[td]|kennwort|geheimzahl|(?:zugangs|anmelde|login)daten|einmalcode|wachtwoord|inloggegevens|pincode',
  "lösenord|adgangskode|passord|salasana|mots? de passe|identifiants? de connexion|cryptogramme|codes? (?:secret|confidentiel|d[’'] ?accès)",
  "contraseña|datos de acceso|\\bsenhas?\\b|palavras? passe|dados de acesso|credenzial|dati di accesso|parol[aă] d[’'] ?ordine|\\bparolă",
  '\\bhas(?:ło|ła|łem|eł)|dan(?:e|ych) (?:do )?logowania|\\bheslo|jelszó|lozink|şifre|mật khẩu|kata sandi',
  'парол[ьяюе]|данн\\S+ для входа|(?<!\\p{L})пин(?!\\p{L})|κωδικ\\S+ πρόσβασης|συνθηματικ|στοιχεί\\S+ σύνδεσ',
  'รหัสผ่าน|पासवर्ड|كلمة (?:ال)?(?:مرور|سر)|סיסמ|密[码碼]|[验驗][证證][码碼]|パスワード|暗証番号|(?:確認|認証)コード|비밀번호|인증 ?(?:코드|번호)',
)

const CODE = anyOf('code|códig|codic|\\bkod|(?<!\\p{L})код(?!\\p{L}{3})|κωδικ|\\bclave|\\bkeys?\\b')

/** Only beside a code: alone, most of it is harmless. */
const FOR_SIGNING_IN = anyOf(
  'sms|смс|\\btext(?:ed|o| message)|e ?mailed|\\bsent\\b|received|phone|téléphone|tel[eé]fon|celular|κινητό|телефон|wi ?fi|сообщени|\\bbank|\\bbanc[ao]|банк|τράπεζ',
  'log ?in|sign ?in|one time|single use|unlock|acc?es[so]|recovery|backup|authenti|authori[sz]|autor[yi]z|factor|usage unique|solo uso',
  'verifi|vérifi|weryfik|vali[dt]a|confirma|conferma|bestätigung|επιβεβαίωσ|подтвержд',
  'secur|sécur|segur|sicure|sicherheit|säkerhet|sikkerh|beveilig|bezpiecz|ασφαλ|безопасн|güvenlik|doğrulama',
  'user ?name|usuario|utente|usuário|χρήστη',
)

const CARD = anyOf(
  'card|karte|carte|tarjeta|cart(?:a|ão)\\b|kaart|bankpas|\\bkar(?:t|ci)|\\bkort|κάρτα|(?<!\\p{L})карт|卡|カード|카드',
)

const DIGITS = anyOf(
  'numbers?|digits?|details|number|nummer|numer|ziffer|daten|chiffres|numéro|número|dígito|cifr|cijfer|cyfr|siffror|numara',
  'αριθμ|ψηφί|номер|цифр|号|號|番号|번호',
)

/** They name a thing beside the secret, or another code or card. */
const HARMLESS = new RegExp(
  [
    'pass ?word(?: (?:manager|generator|policy|protected|hint)|less)|passwort ?(?:manager|geschützt)',
    '\\blogin (?:page|screen|button|form)|\\bpin (?:board|it|this|that|the|them|to)\\b',
    '(?:discount|promo|voucher|coupon|postal|rabatt?|kortings) ?codes?|εκπτωτικ\\S+ κωδικ\\S+|ταχυδρομικ\\S+ κωδικ\\S+',
    '(?:library|loyalty|member(?:ship)?|gift|birthday|greeting|business) cards?',
    '(?:carte|tarjeta|cart(?:a|ão)|kart\\p{L}*|κάρτας?)(?: \\S{1,3})? (?:bibl|fid|cadeau|regalo|γενεθλίων|μέλους|βιβλ)\\S*',
  ].join('|'),
  'giu',
)
