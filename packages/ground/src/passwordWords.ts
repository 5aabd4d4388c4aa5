/** What a password is called in other languages than English, as far as the word means nothing else there. */
export const PASSWORD_WORDS = [
  'passwort|kennwort|mots? de passe|contraseñas?|palavra[ -]passe|wachtwoord|lösenord|adgangskode|passord|salasana|lozinka',
  'parolă|парол[ья]|κωδικός πρόσβασης|συνθηματικό|mật khẩu|kata sandi|รหัสผ่าน|पासवर्ड|كلمة (?:المرور|السر)',
  '密[码碼]|パスワード|비밀번호',
].join('|')

/** These may also be a motto, a queue's number or a cipher. */
export const LIKELY_PASSWORD_WORDS = 'senha|hasło|heslo|jelszó|şifre|parola|סיסמה'
