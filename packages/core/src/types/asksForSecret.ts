/**
 * Whether a question names a secret that no agent may read: the user enters it where it belongs. Not every code or card
 * is one ("Which code style?").
 */
export function asksForSecret(question: string): boolean {
  const text = question
    .normalize('NFKC')
    .replace(/[\s_-]+/g, ' ')
    .replace(NO_SECRET, ' ')
  return ANY_CASE.test(text) || AS_WRITTEN.test(text)
}

/** They name a thing beside the secret. */
const NO_SECRET =
  /pass ?word(?: (?:manager|generator|policy|protected|hint)|less)|passwort ?(?:manager|geschützt)|\bpin (?:board|it|this|that|the|them|to)\b/gi

/** Short names that are words of everyday in small letters. */
const AS_WRITTEN = /\b(?:PINs?|TANs?|OTP|CV[VC]2?|MFA|2FA)\b/

const CODES = `one time|single use|security|verification|confirmation|authentication|authenticator|authori[sz]ation|
  log ?in|sign ?in|access|recovery|backup|unlock|(?:two|2) (?:factor|step)|2fa|mfa|otp|sms|text message|
  (?:[4-8]|four|five|six|seven|eight) digit`

const ANY_CASE = new RegExp(
  [
    // English
    String.raw`\bpass ?(?:words?|codes?|phrases?|wd)\b|\bpwd\b|\bpin (?:codes?|numbers?)\b|\byour (?:\w+ )?pin\b`,
    String.raw`\b(?:${CODES.replace(/\s*\n\s*/g, '')}) (?:pass)?(?:codes?|keys?|phrases?|numbers?)\b`,
    String.raw`\bcodes?\b[^.?!]{0,40}\b(?:sent|texted|e ?mailed|received|sms|text message|authenticator|your phone)\b`,
    String.raw`\bcard(?:['’]s)? (?:numbers?|details|data)\b|\b(?:number|digits) (?:of|on) (?:\w+ ){1,4}card\b`,
    String.raw`\b(?:api|secret|private) keys?\b|\baccess tokens?\b|\b(?:seed|recovery) (?:phrase|words)\b`,
    // German, Dutch and the languages of the North join words
    'passwor[td]|kennwort|geheimzahl|(?:einmal|sicherheits|bestätigungs|prüf|verifizierungs|freischalt)(?:code|nummer|ziffer)',
    'kartennummer|kartendaten|wachtwoord|(?:beveiligings|verificatie|pin)code|kaartnummer|lösenord|adgangskode|passord',
    'salasana|(?:säkerhets|sikkerheds|sikkerhets)kode?|kor[tl]t?nummer',
    // The Romance ones
    "mots? de passe|codes? (?:de |d[’'])?(?:sécurité|vérification|confirmation|secret|à usage unique)|numéro de (?:\\w+ )?carte",
    'contraseñas?|(?:código|clave) (?:de )?(?:seguridad|verificación|confirmación|acceso|un solo uso)|número de (?:\\w+ )?tarjeta',
    '\\bsenhas?\\b|palavras?.passe|código de (?:segurança|verificação|confirmação)|número do (?:\\w+ )?cartão',
    'codice (?:di )?(?:sicurezza|verifica|conferma|segreto)|numero (?:della|di) (?:\\w+ )?carta|\\bparol[ăa]\\b',
    // Further ones
    '\\bhas(?:ło|ła|łem)|kod (?:bezpieczeństwa|weryfikacyjny|z sms)|numer karty|\\bheslo|jelszó|lozink',
    'парол[ья]|код (?:подтверждения|из смс|безопасности)|номер (?:\\S+ )?карты|κωδικό[ςσ]?|συνθηματικό|αριθμός κάρτας',
    'şifre|güvenlik kodu|doğrulama kodu|kart numaras|mật khẩu|kata sandi|รหัสผ่าน|पासवर्ड|كلمة (?:ال)?(?:مرور|سر)|סיסמ',
    '密[码碼]|[验驗][证證][码碼]|卡[号號]|パスワード|暗証番号|(?:確認|認証)コード|カード番号|비밀번호|인증 ?(?:코드|번호)|카드 ?번호',
  ].join('|'),
  'iu',
)
