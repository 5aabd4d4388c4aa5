/** What a password is called in other languages than English, as far as the word means nothing else there. */
export const PASSWORD_WORDS = [
  'passwort|kennwort|mots? de passe|contraseñas?|palavra[ -]passe|wachtwoord|lösenord|adgangskode|passord|salasana|lozinka',
  'parolă|парол[ья]|κωδικός πρόσβασης|συνθηματικό|mật khẩu|kata sandi|รหัสผ่าน|पासवर्ड|كلمة (?:المرور|السر)',
  '密[码碼]|パスワード|비밀번호',
].join('|')

/** These may also be a motto, a queue's number or a cipher. */
export const LIKELY_PASSWORD_WORDS = 'senha|hasło|heslo|jelszó|şifre|parola|סיסמה'

/** What forms and programs say of a password: how it is kept, or that it has to be given. */
export const SAID_OF_PASSWORDS = [
  'hash(?:ed)?|encrypted|hidden|masked|nullable|confirmed|required|optional|incorrect|changed|expired|unknown',
  'erforderlich|notwendig|verschlüsselt|falsch|geändert|abgelaufen|unbekannt|requis|obligatoire|facultatif|obligatori[ao]',
  'requerid[ao]|opcional|obbligatori[ao]|facoltativ[ao]|obrigatóri[ao]|verplicht|optioneel|krävs|valfritt|påkrævet|påkrevd',
  'pakollinen|obavezn[ao]|wymagane|povinné|povinný|kötelező|zorunlu|обязательно|обязателен|обов’язковий|υποχρεωτικός|必填|必須|필수',
].join('|')
