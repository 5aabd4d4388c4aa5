/** Such as "mail.example.com" and "example.com": a site has parts of its own for what its pages send. */
export function isOneSite(a: string, b: string): boolean {
  return a === b || a.endsWith(`.${b}`) || b.endsWith(`.${a}`)
}
