/**
 * In the names of parameters that hold a password: a form that isn't sent safely puts it into the address of the next page.
 * Browsers write other signs there with a "%", and a shell would run some of them.
 */
const SECRET =
  /([?&;#](?:[\w.[\]%-]*[_.[-])?(?:password|passwd|passwort|passphrase|passcode|pass|pwd|pw|pin|otp|secret)[\d\]%DdB]*=)([\w.~*+%!@,:/=-]+)(?=[&;#]|$)/gi

/** As long as an old password with a new one, twice. More is no password: it would take something else away unseen. */
const MAX_HIDDEN = 128

/** An address as people may read it. Any other text stays as it is. */
export function maskedAddress(address: string): string {
  if (!/^[^\s?#]+[?#]\S+$/.test(address)) return address
  const hidden = [...address.matchAll(SECRET)].map(([, , value = '']) => value).join('')
  return hidden.length > MAX_HIDDEN ? address : address.replace(SECRET, '$1••••••')
}
