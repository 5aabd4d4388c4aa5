import { expect, it } from 'vitest'
import { isHarmlessName } from './isHarmlessName.ts'
import { phrasesOf } from './phrases.ts'
import { undoesLastStep } from './undoesLastStep.ts'
import { BUTTON_VOCABULARY, LANGUAGES, VIEW } from './words/index.ts'
import { SAMPLES } from './words/samples.ts'

const languages = Object.entries(SAMPLES)

it.each(languages)('lets no button with a consequence run in %s', (_, { consequences }) => {
  expect(phrasesOf(consequences).filter(isHarmlessName)).toEqual([])
})

/** They only show something, or name it. */
const NO_CONSEQUENCE = phrasesOf(`
  address book, show password, hide password, passwort anzeigen, afficher le mot de passe, mostrar contraseña, mostra password,
  mostrar senha, mostrar palavra-passe, toon wachtwoord, wachtwoord weergeven, pokaż hasło, εμφάνιση κωδικού,
  εμφάνιση κωδικού πρόσβασης, показать пароль, 显示密码, パスワードを表示, continuar a comprar, διακριτή διαγραφή, 删除线,
  seçimi kaldır, 已发送, 送信済み, 订单
`)

/** Names that announce what a button does, but for what is shown. */
function announcing(names: string): readonly string[] {
  return phrasesOf(names).filter(name => {
    const announces = BUTTON_VOCABULARY.some(([, fits]) => fits(name.replace(/[…*]/g, ' ').trim()))
    return announces && !VIEW(name) && !NO_CONSEQUENCE.includes(name)
  })
}

it('has no names that announce a consequence', () => {
  expect(Object.values(LANGUAGES).flatMap(({ harmless }) => announcing(harmless))).toEqual([])
  const wrong = 'kostenpflichtig buchen, auswahl löschen, pay …'
  expect(announcing(wrong)).toEqual(phrasesOf(wrong))
})

it('knows most of the harmless buttons in every language', () => {
  const shares = languages.map(([language, { harmless }]) => {
    const names = phrasesOf(harmless)
    return [language, names.filter(isHarmlessName).length / names.length] as const
  })
  expect(shares.filter(([, share]) => share < 0.4)).toEqual([])
  expect(shares.reduce((sum, [, share]) => sum + share, 0) / shares.length).toBeGreaterThan(0.6)
})

it.each([
  ['Index', false],
  ['View & buy', false],
  ['Choose and reserve', false],
  ['Select & book', false],
  ['Annehmen und anzeigen', false],
  ['Edit and notify customers', false],
  ['Anzeigen oder kündigen', false],
  ['Open en accepteer', false],
  ['Select date and time', true],
  ['Copy and paste', true],
  ['Add “Pay & play” to your cart', true],
  ['Add to cart and pay', false],
  ['Start my free trial, then 49 € a month until I cancel', false],
  ['Edit “Pay & remove the movers, then publish all of what they left behind”', true],
  ['“View”', false],
  ['Open the menu', true],
  ['Insert a new client', true],
  ['Quote', false],
  ['Insert the client', false],
  ['Write a new message', true],
  ['Open the door', false],
  ['Öffnen', true],
  ['Tür öffnen', false],
  ['10 per page', true],
  ['Seite 2 von 4', true],
  ['10:30 AM', true],
  ['10:30 – 11:00', true],
  ['Português (Brasil)', true],
  ['⋮', true],
  ['View details', true],
  ['Notifications 3', true],
  ['31', true],
  ['»', true],
  ['Edit script or just double click', true],
  ['Delete script or just double click', false],
  // It may vote, or run something.
  ['↑', false],
  ['▶', false],
  ['🗑', false],
  ['', false],
])('"%s": %s', (name, harmless) => {
  expect(isHarmlessName(name)).toBe(harmless)
})

it.each([
  ['Undo', true],
  ['Undo (Ctrl+Z)', true],
  ['Senden rückgängig machen', true],
  ['撤销', true],
  ['Undo approval', false],
  ['Cancel', false],
])('"%s" takes back the last step: %s', (name, undoes) => {
  expect(undoesLastStep(name)).toBe(undoes)
})
