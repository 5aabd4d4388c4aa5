/** Whether a computer or a device has an address or a name that no network but the user's own knows. */
export function isNearby(url: string): boolean {
  return NEARBY.test(URL.parse(url)?.hostname ?? '')
}

const NEARBY =
  /^(?:10|127|169\.254|192\.168|172\.(?:1[6-9]|2\d|3[01]))\.[\d.]+$|^[^.]+$|\.(?:local|lan|home|internal|localhost|home\.arpa|fritz\.box)$/
