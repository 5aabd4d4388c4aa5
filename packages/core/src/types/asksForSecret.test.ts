import { expect, it } from 'vitest'
import { asksForSecret } from './asksForSecret.ts'

it.each([
  'Velmora needs the password of your computer to go on. It stays on this computer.',
  'I need your mail pass-word to sign in for you',
  'What is your PIN?',
  'Please tell me your bank pin',
  'Which 6-digit code did you get?',
  'Enter the code that was sent to your phone',
  'What is the security code on the back?',
  'What are the last four digits of your credit card?',
  'Wie lautet dein Benutzerpasswort?',
  'Quel est votre mot de passe ?',
  '¿Cuál es el número de tu tarjeta?',
  '请输入验证码',
])('asks for a secret: %s', question => expect(asksForSecret(question)).toBe(true))

it.each([
  'Which code style do you prefer?',
  'Which card do you mean, the birthday card or the thank-you card?',
  'Which password manager do you use?',
  'Shall I pin the note to the top?',
  'What is the order number?',
  'Which postal code is it?',
  'Shall I pay by credit card or by invoice?',
  'Which key should I press?',
  'Welche Farbe soll die Karte haben?',
  'Which error code did you see?',
])('asks for none: %s', question => expect(asksForSecret(question)).toBe(false))
