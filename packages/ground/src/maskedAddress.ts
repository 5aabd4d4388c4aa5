/** In the names of parameters that hold a password: a form that isn't sent safely puts it into the address of the next page. */
const SECRET =
  /([?&;#](?:[\w.[\]%-]*[_.[-])?(?:password|passwd|passwort|passphrase|passcode|pass|pwd|pw|pin|otp|secret)[\d\]%DdB]*=)([^&;#\s]+)/gi

/** An address as people may read it. Any other text stays as it is. */
export function maskedAddress(address: string): string {
  return /^[^\s?#]+[?#]\S+$/.test(address) ? address.replace(SECRET, '$1••••••') : address
}
